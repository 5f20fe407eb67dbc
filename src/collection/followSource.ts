/** Makes observables of a scope whose values are read anew on each change of their source. */
export const followSource =
  ($scope: angular.IScope) =>
  <Value>(onChange: (callback: () => void) => () => void, read: () => Value) =>
    $scope.setupObservableValue<Value>((observable) => {
      observable.setValue(read());
      return onChange(() => observable.setValue(read()));
    });

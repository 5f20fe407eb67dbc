/** Creates observables on a scope whose values are read again whenever their source changes. */
export const followSource =
  ($scope: angular.IScope) =>
  <Value>(onChange: (callback: () => void) => () => void, read: () => Value) =>
    $scope.setupObservableValue<Value>((observable) => {
      observable.setValue(read());
      return onChange(() => observable.setValue(read()));
    });

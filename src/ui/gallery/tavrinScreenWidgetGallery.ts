/*
 * Supplies the template with fixed sample data in observables: numbered lines, lists, fields and
 * the texts of alerts. Nothing is loaded or saved here, and the controller adds no behaviour.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Widgets that need the running app: its data, theme or lazy modules. */
lazyModule('tavrin.debug').component('tavrinScreenWidgetGallery', {
  templateUrl: '/templates/debug/screen-widgets',
  controller: inject(['$scope'], ($scope) => {
    // The plain lists have the ids 1 to 8 and share one name, so only the id tells them apart. The
    // sample list uses 0 for its own id and its workspace.
    expose($scope, {
      lines$: ObservableValue([...Array(12).keys()]),
      plainLists$: ObservableValue([...Array(8).keys()].map((index) => ({ id: index + 1, workspaceId: 1, name: 'Loans' }))),
      sampleList$: ObservableValue({ id: 0, workspaceId: 0, name: 'Tour', iconColor: '#607c39', resourceTags: [] }),
      titleField$: ObservableValue({ name: 'Title', elementcategory: 1, isPrimary: true }),
      fields$: ObservableValue([1, 2, 3, 4, 5, 6].map((elementcategory) => ({ elementcategory }))),
      alerts: {
        error: 'The file could not be read.',
        warning: 'Two columns have the same name.',
        info: 'The first row holds the names.',
        success: '120 entries were imported.',
      },
    });
  }),
});

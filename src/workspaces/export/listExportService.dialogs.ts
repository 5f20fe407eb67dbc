/*
 * Offers the PDF export to the dialogs module, and loads the code behind it only when
 * `exportAsPdf` is called.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'ListExportService',
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => ({
    exportAsPdf: (options) => tavrinLazyLoad.load('tavrin.list.export', ['makeListPdf']).then(({ makeListPdf }) => makeListPdf(options)),
  })),
);

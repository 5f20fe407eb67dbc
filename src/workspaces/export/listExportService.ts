/*
 * Offers the PDF export within the list module, fetching `makeListPdf` on demand and passing the
 * options through.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

module('kelbro.list').factory(
  'ListExportService',
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => ({
    exportAsPdf: (options) => tavrinLazyLoad.load('tavrin.list.export', ['makeListPdf']).then(({ makeListPdf }) => makeListPdf(options)),
  })),
);

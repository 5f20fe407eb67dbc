import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { writeRowsPdf } from './rowsPdf';

lazyModule('tavrin.list.export').factory(
  'makeRowsPdf',
  inject(['$http', 'TavrinFileService', 'TavrinUrlService'], ($http, TavrinFileService, TavrinUrlService) => {
    const loadFont = (path: string) =>
      $http
        .get<Blob>(TavrinUrlService.getStaticStylePath(path), { responseType: 'blob' })
        .then(({ data }) => TavrinFileService.readFileAsBase64(data))
        // Use the built-in font instead.
        .catch(() => null);

    return async ({ title, rows, layout }) => {
      const [normal, bold, allRows] = await Promise.all([loadFont('fonts/Roboto-Regular.ttf'), loadFont('fonts/Roboto-Bold.ttf'), rows]);
      return writeRowsPdf(title, allRows, { normal, bold }, layout);
    };
  }),
);

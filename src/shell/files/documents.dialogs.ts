import type Converter from 'mammoth';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TavrinWordService } from '../contracts';

/** The type definitions of the library lack the second method. */
type DocumentConverter = typeof Converter & { convertToMarkdown: (typeof Converter)['convertToHtml'] };

declare module '../../framework/injectables' {
  interface Injectables {
    /** Provided by the lazy module "tavrin.documentConverter". */
    documentConverter: DocumentConverter;
  }
}

lazyModule('tavrin.dialogs').factory(
  'TavrinWordService',
  inject(['$q', 'tavrinLazyLoad', 'utils'], ($q, tavrinLazyLoad, utils): TavrinWordService => {
    const loadConverter = () =>
      tavrinLazyLoad.load('tavrin.documentConverter', ['documentConverter']).then(({ documentConverter }) => {
        if (!documentConverter) throw new Error('The document converter failed to load.');
        return documentConverter;
      });
    return {
      convertToHtml: (input, options) =>
        loadConverter()
          .then((converter) => $q.when(converter.convertToHtml(input, options)))
          // documents may contain malicious markup
          .then((result) => ({ ...result, value: utils.sanitizeHTML(result.value) })),
      convertToMarkdown: (input, options) => loadConverter().then((converter) => $q.when(converter.convertToMarkdown(input, options))),
      preloadDependencies: () => loadConverter().then(() => {}),
    };
  }),
);

import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { parseQuery } from './parseQuery';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Provided by the lazy module "tavrin.queryParser". Throws if the text is not a valid query. */
    parseQuery: typeof parseQuery;
  }
}

lazyModule('tavrin.queryParser').factory(
  'parseQuery',
  inject([], () => parseQuery),
);

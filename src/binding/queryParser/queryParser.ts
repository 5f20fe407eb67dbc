import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { parseQuery } from './parseQuery';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.queryParser". Throws for a text that is no valid query. */
    parseQuery: typeof parseQuery;
  }
}

lazyModule('tavrin.queryParser').factory(
  'parseQuery',
  inject([], () => parseQuery),
);

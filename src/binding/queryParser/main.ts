import { inject } from '../../framework/injectables';
import { declareLazyModule } from '../../framework/modules';
import { parseQuery } from './parseQuery';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.queryParser". Throws for a text that is no valid query. */
    parseQuery: typeof parseQuery;
  }
}

declareLazyModule('tavrin.queryParser').factory(
  'parseQuery',
  inject([], () => parseQuery),
);

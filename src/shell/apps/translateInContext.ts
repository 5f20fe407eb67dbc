import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

type TranslateFilter = ((
  this: unknown,
  id: string,
  values?: Record<string, unknown>,
  interpolation?: string,
  language?: string,
) => string) & { $stateful?: boolean };

/** Translates like the `translate` filter, but replaces the words for entries according to the edition and the context. */
module('tavrin.apps').filter(
  'translateInContext',
  inject(['$filter', '$translate', 'appConfig'], ($filter, $translate, appConfig) => {
    const translate: TranslateFilter = $filter('translate');
    const transform = appConfig.get('translationTransformer');
    // texts that only exist in the fallback language also count
    const exists = (id: string) => $translate.instant(id) !== id;

    const filter = function (
      this: unknown,
      id: string,
      context: unknown,
      values?: Record<string, unknown>,
      interpolation?: string,
      language?: string,
    ) {
      const result = transform?.({ translationId: id, interpolateParams: values, context });
      const changed = typeof result === 'string' ? { translateId: result } : result;
      const translationId = changed?.translateId && exists(changed.translateId) ? changed.translateId : id;
      return translate.call(this, translationId, changed?.interpolateParams ?? values, interpolation, language);
    };
    // stateful, so that texts are rendered again when their translations arrive
    return Object.assign(filter, { $stateful: translate.$stateful });
  }),
);

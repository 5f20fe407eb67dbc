/*
 * Compares two observable texts and exposes the result as snippets, which the template renders as
 * one span each. A change of either text or of shorten$ starts a new comparison. The comparison
 * waits for the library, so the snippets arrive later than the texts, also once it is loaded.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { makeSnippets } from './snippets';

interface Bindings {
  textBefore$: ReadOnlyObservableValue<string | null | undefined>;
  textAfter$: ReadOnlyObservableValue<string | null | undefined>;
  shorten$: ReadOnlyObservableValue<boolean>;
}

/** Shows which parts of a text were added and which were removed. */
module('tavrin.ui').component('tavrinUiTextDiff', {
  template: `<span
    tav-repeat="snippet$ in snippets$"
    tav-bind="snippet$.text"
    tav-class="{
      'tavrin-ui-text-diff__snippet--added': snippet$.added,
      'tavrin-ui-text-diff__snippet--removed': snippet$.removed
    }"
  ></span>`,
  controller: inject(['$attrs', '$q', '$scope', 'tavgularComponentBindings'], ($attrs, $q, $scope, tavgularComponentBindings) => {
    const { textBefore$, textAfter$, shorten$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
      textBefore$: '$',
      textAfter$: '$',
      shorten$: '!$',
    });
    // loaded when it is needed, because most screens compare no texts
    const comparing = $q.when(import('diff-match-patch'));

    expose($scope, {
      snippets$: $scope.AsyncComputedObservableValue(
        [textBefore$, textAfter$, shorten$],
        (before, after, shorten) =>
          comparing.then(({ diff_match_patch: Comparison }) => {
            const comparison = new Comparison();
            // A missing text counts as empty, so a text without a predecessor appears as added.
            const pieces = comparison.diff_main(before ?? '', after ?? '');
            // Changes the pieces in place, so it has to run before the snippets are made. It
            // merges tiny chance matches into the surrounding changes, which would otherwise break
            // words into single letters.
            comparison.diff_cleanupSemantic(pieces);
            return makeSnippets(pieces, shorten);
          }),
        [],
      ),
    });
  }),
});

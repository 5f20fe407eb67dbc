import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TextId } from '../../shared/textIds';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Shows help for the Markdown syntax. Settles when the dialog closes. */
    openMarkdownHelp: () => angular.IPromise<unknown>;
  }
}

interface Row {
  titleId: TextId;
  values?: { number: number };
  syntax: string;
  key?: string;
}

const rows: Row[] = [
  { titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.BOLD', syntax: '**text**', key: 'B' },
  { titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ITALIC', syntax: '_text_', key: 'I' },
  { titleId: 'SHORTCUTS.STRIKETHROUGH', syntax: '~~text~~' },
  { titleId: 'SHORTCUTS.QUOTE', syntax: '> text' },
  { titleId: 'ELEMENTCATEGORIES.LINK', syntax: '[text](url)' },
  { titleId: 'IMAGE', syntax: '![alt](url "tooltip[styles]")' },
  { titleId: 'SHORTCUTS.HEADING_NUMBER', values: { number: 1 }, syntax: '# Text' },
  { titleId: 'SHORTCUTS.HEADING_NUMBER', values: { number: 2 }, syntax: '## Text' },
  { titleId: 'SHORTCUTS.HEADING_NUMBER', values: { number: 3 }, syntax: '### Text' },
  { titleId: 'SHORTCUTS.INLINE_CODE', syntax: '`Code`' },
  { titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.CODE_BLOCK', syntax: '```More code```' },
];

lazyModule('tavrin.controls.richTextEditor').factory(
  'openMarkdownHelp',
  inject(['$translate', 'TavrinUiDialogService', 'utils'], ($translate, TavrinUiDialogService, utils) => {
    const modifier = /Mac|iPhone|iPad/.test(navigator.userAgent) ? 'Cmd' : 'Ctrl';

    return () => {
      const translated = rows.map(({ titleId, values, syntax, key }) => ({
        title: $translate.instant(titleId, values),
        syntax,
        keys: key ? `${modifier}+${key}` : '',
      }));
      const controller = inject(['$scope'], (scope) => {
        const query$ = ObservableValue('');
        expose(scope, {
          query$,
          rows$: computed(scope, [query$], (query) =>
            translated.filter(({ title, syntax }) => !query || utils.anyStringMatches([title, syntax], query)),
          ),
        });
      });
      return TavrinUiDialogService.createDialog({
        title: $translate.instant('MARKDOWN_HELP_DIALOG.HEADING'),
        templateUrl: '/lazy-modules/tavrin.controls.richTextEditor/tavrin-markdown-help-dialog',
        isForm: false,
        controller,
      })
        .open()
        .catch(() => null);
    };
  }),
);

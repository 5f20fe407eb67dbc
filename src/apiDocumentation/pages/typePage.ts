/*
 * Turns type definitions of the API into table rows, and registers the component that shows them
 * and the dialog for a named type. describeDefinition reduces one definition to a label, an
 * optional link and optional nested fields; toRows calls it for a field and then calls itself for
 * the nested ones. The result is one flat list in which the level carries the nesting.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ApiDocumentationDefinition, ApiDocumentationField } from '../contracts';
import { findType } from '../data/build';
import { makeShowTypeDetails, pageOptions, setPageCloseRule } from './page';

/** Returns the name of a definition in a row, the type to which the row links, and the fields listed below it. */
export function describeDefinition(definition: ApiDocumentationDefinition): {
  label: string;
  typeName?: string;
  fields?: ApiDocumentationField[];
} {
  switch (definition.type) {
    case 'object':
      return { label: 'object', fields: definition.content };
    case 'ref':
      // The referenced type is linked and not expanded, so a type that refers to itself does not
      // cause endless recursion in toRows.
      return { label: definition.content, typeName: definition.content };
    case 'builtin':
      return { label: definition.content };
    case 'array': {
      const item = describeDefinition(definition.content);
      // Link and fields of the item are kept and only the label is wrapped: an array of arrays of
      // 'string' gives 'array[array[string]]'.
      return { ...item, label: `array[${item.label}]` };
    }
  }
}

/** Returns one row per field, followed by the rows of its nested fields. */
function toRows(fields: ApiDocumentationField[], level: number): object[] {
  // Level 0 has no prefix; level 2 gives two non-breaking spaces, which HTML does not collapse,
  // and the corner sign.
  const prefix = level > 0 ? `${'\u00a0'.repeat(level)}\u2515` : '';
  return fields.flatMap(({ key, description, value }) => {
    const { label, typeName, fields: nested = [] } = describeDefinition(value);
    // The parent row comes before its nested rows, and without nested fields the recursion ends
    // with an empty list.
    return [{ key, description, label, typeName, level, prefix }, ...toRows(nested, level + 1)];
  });
}

lazyModule('tavrin.apiDocumentation')
  .component('apiDocumentationObjectDefinition', {
    templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-object-definition-directive',
    controller: inject(
      ['$attrs', '$injector', '$scope', 'tavgularComponentBindings'],
      ($attrs, $injector, $scope, tavgularComponentBindings) => {
        const { content, level = 0 } = tavgularComponentBindings<{ content: ApiDocumentationField[]; level?: number }>($scope, $attrs, {
          content: '*',
          level: '?*',
        });
        expose($scope, { rows: toRows(content, level), showTypeDetails: makeShowTypeDetails($injector) });
      },
    ),
  })
  .factory(
    'ApiDocumentationTypeDialog',
    inject(['$injector', 'apiDocumentationData', 'TavrinUiDialogService'], ($injector, data, TavrinUiDialogService) => ({ typeId }) => {
      const record = findType(data, typeId);
      if (!record) return null;
      return TavrinUiDialogService.createDialog({
        ...pageOptions,
        title: record.title,
        templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-type-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          setPageCloseRule($dialog);
          const { description, type, content, example, exampleRendered } = record;
          expose($scope, { description, type, content, example, exampleRendered, showTypeDetails: makeShowTypeDetails($injector) });
        }),
      });
    }),
  );

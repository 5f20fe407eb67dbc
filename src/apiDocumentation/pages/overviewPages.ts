/*
 * Builds the text pages of the API documentation and registers the list that says which pages
 * exist. One factory takes a page id, looks it up in that list and gives null for an unknown id;
 * the other takes a template name and a title directly, without a lookup. Both end in the same
 * function, whose dialog can open further pages through the second factory.
 */
import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { codeSamples } from '../data/codeSamples';
import { pageOptions, pushPage, setPageCloseRule } from './page';

const pages = [
  { id: 'introduction', title: 'Welcome!' },
  { id: 'authentication', title: 'Authentication and Authorization' },
  { id: 'naming-convention', title: 'Naming Conventions' },
  { id: 'structure', title: 'Tavrin Structure' },
  { id: 'examples', title: 'Examples' },
  { id: 'errors', title: 'Errors' },
  { id: 'quotas', title: 'Quotas' },
  { id: 'rate-limits', title: 'Rate Limits' },
  { id: 'developer-portal', title: 'Tavrin Developer Portal' },
];

const createProsePage = ($injector: Injector, templateName: string, title: string) =>
  $injector.get('TavrinUiDialogService').createDialog({
    ...pageOptions,
    title,
    dialogClassNames: [...pageOptions.dialogClassNames, 'tavrin-api-documentation-dialog-introduction-page'],
    templateUrl: `/lazy-modules/tavrin.apiDocumentation/pages/${templateName}`,
    controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
      setPageCloseRule($dialog);
      expose($scope, {
        codeSamples,
        // The id is passed on as the template name, so it needs the full name here, including any
        // prefix.
        openPage: (id: string, title: string) => pushPage($injector.get('ApiDocumentationIntroductionSubPageDialog')({ id, title })),
      });
    }),
  });

lazyModule('tavrin.apiDocumentation')
  .constant('apiDocumentationOverviewPages', pages)
  .factory(
    'ApiDocumentationIntroductionDialog',
    inject(['$injector', 'apiDocumentationOverviewPages'], ($injector, overviewPages) => ({ page }) => {
      const found = overviewPages.find(({ id }) => id === page);
      // The template name is made from the id: 'quotas' gives 'api-documentation-quotas'.
      return found ? createProsePage($injector, `api-documentation-${found.id}`, found.title) : null;
    }),
  )
  .factory(
    'ApiDocumentationIntroductionSubPageDialog',
    inject(
      ['$injector'],
      ($injector) =>
        ({ id, title }) =>
          createProsePage($injector, id, title),
    ),
  );

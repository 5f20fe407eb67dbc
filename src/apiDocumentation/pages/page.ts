import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DialogHandle, DialogPage } from '../../ui/contracts';

export const containerKey = 'tavrin-api-documentation-container';

/** What all pages but the menu are created with. */
export const pageOptions = { containerKey, windowClassNames: [containerKey], dialogClassNames: ['tavrin-api-documentation'] };

/** A page is read, not filled in: neither Escape nor a click beside it closes it. */
export function setPageCloseRule($dialog: DialogPage) {
  const { clickOutside, escKeyPress } = $dialog.reasonsToClose;
  $dialog.setCloseHandler(({ reasonToClose, reject }) => {
    if (reasonToClose !== clickOutside && reasonToClose !== escKeyPress) reject();
  });
}

/** Pushes a page on top of the present one. The URL stays. */
export function pushPage(page: DialogHandle | null) {
  if (page) void ignoreCancel(page.open());
}

export const makeShowTypeDetails = ($injector: Injector) => (typeId: string) =>
  pushPage($injector.get('ApiDocumentationTypeDialog')({ typeId }));

// only for the HTML of the documentation's own data
lazyModule('tavrin.apiDocumentation').filter(
  'trustAsHtml',
  inject(['$sce'], ($sce) => (html: string) => $sce.trustAsHtml(html)),
);

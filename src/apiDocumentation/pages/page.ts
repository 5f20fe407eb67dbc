import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DialogHandle, DialogPage } from '../../ui/contracts';

export const containerKey = 'tavrin-api-documentation-container';

/** The dialog options of all pages except the menu. */
export const pageOptions = { containerKey, windowClassNames: [containerKey], dialogClassNames: ['tavrin-api-documentation'] };

/** Pages are read and not filled in, so neither Escape nor a click outside closes them. */
export function setPageCloseRule($dialog: DialogPage) {
  const { clickOutside, escKeyPress } = $dialog.reasonsToClose;
  $dialog.setCloseHandler(({ reasonToClose, reject }) => {
    if (reasonToClose !== clickOutside && reasonToClose !== escKeyPress) reject();
  });
}

/** Opens a page on top of the current one. The URL does not change. */
export function pushPage(page: DialogHandle | null) {
  if (page) void ignoreCancel(page.open());
}

export const makeShowTypeDetails = ($injector: Injector) => (typeId: string) =>
  pushPage($injector.get('ApiDocumentationTypeDialog')({ typeId }));

// only use this for HTML from the documentation's own data
lazyModule('tavrin.apiDocumentation').filter(
  'trustAsHtml',
  inject(['$sce'], ($sce) => (html: string) => $sce.trustAsHtml(html)),
);

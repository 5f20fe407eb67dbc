/** Functions for comments that are shared by the chat, the feed and the activity details. */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { WrapValues } from '../../shared/activityFormatter';
import type { Activity } from '../../shared/records';
import { getQuotationMarks } from '../../shared/utils/quotationMarks';
import { textPlaceIn } from '../../shared/utils/texts/textPlace';
import type { InlineEditHandle, InlineEditText } from '../../ui/contracts';

/** Longer messages are shortened until the user expands them. */
export const maxMessageLength = 1000;

const getMarks = ($injector: Injector) => getQuotationMarks($injector.get('getSelectedLanguage')());

export const quote = ($injector: Injector, text: string): string => getMarks($injector).join(text);

export const getQuotedValues = ($injector: Injector): WrapValues =>
  Object.fromEntries(['added', 'removed', 'from', 'to', 'checklist', 'checklistItem'].map((name) => [name, getMarks($injector)]));

export function makeCommentTools($injector: Injector) {
  const store = $injector.get('TavrinStore');
  const $translate = $injector.get('$translate');
  const $filter = $injector.get('$filter');
  const { getCurrentUserId } = $injector.get('AuthenticationService');

  /** Comments on entries are stored with their list. */
  const getModel = ({ listId, workspaceId, uuid }: Activity) =>
    listId ? store.activity({ listId, uuid }) : store.workspaceActivity({ workspaceId: workspaceId as number, uuid });
  const isOwn = ({ userId }: Activity) => Boolean(userId) && userId === getCurrentUserId();
  const canEdit = (activity: Activity) => Boolean(activity.id) && isOwn(activity) && !activity.deprecated_at;
  const draftKeyOf = (activity: Activity) => textPlaceIn(activity, 'message');

  function startInlineEdit(container: JQuery<Element>) {
    const { data } = $injector.get('TavrinInlineEditInterface');
    const editor: InlineEditHandle | undefined = container.find('[tavrin-inline-edit]').first().data(data.api);
    // wait until the menu has closed and returned the focus to its button
    void $injector.get('$timeout')(() => editor?.start());
  }

  return {
    getModel,
    isOwn,
    canEdit,

    /** Adds links and bold mentions to escaped text. Shortened text gets no links, since its last URL may be incomplete. */
    decorate(escaped: string, { isShortened }: { isShortened: boolean }) {
      const options = { htmlIsAlreadyEscaped: true };
      const html = isShortened ? escaped : $injector.get('replaceUrlsWithLinksFilter')(escaped, options);
      return $filter<(html: string, options: object) => string>('highlightMentions')(html, options);
    },

    startInlineEdit,
    /** The author may change the message on another device during the edit. */
    getTextToEdit: (scope: angular.IScope, activity$: ReadOnlyObservableValue<Activity>): InlineEditText => ({
      key: draftKeyOf(activity$.getValue()),
      stored$: computed(scope, [activity$], ({ message }) => message ?? ''),
    }),
    /** Continues an edit that was not saved when the page ended. */
    resumeEdit(activity: Activity, findContainer: () => JQuery<Element>) {
      if (!canEdit(activity)) return;
      $injector.get('TextEditing').resume(draftKeyOf(activity), activity.message ?? '', () => startInlineEdit(findContainer()));
    },

    saveMessage(activity: Activity, message: string, oldMessage: string) {
      const wouldBeEmpty = !message && !activity.enrichments?.length;
      return message === oldMessage || wouldBeEmpty ? undefined : store.dispatch(getModel(activity).update({ message }));
    },

    /** Resolves to false if the user cancels. */
    async confirmAndDelete(activity: Activity) {
      const isConfirmed = await $injector.get('TavrinConfirmService').confirmAsBoolean({
        title: $translate.instant('ACTIVITIES.DELETE_COMMENT_CONFIRMATION.TITLE'),
        text: $translate.instant('ACTIVITIES.DELETE_COMMENT_CONFIRMATION.TEXT'),
        okButtonText: $translate.instant('BUTTONS.DELETE'),
        okButtonClass: 'tavrin-button-danger',
      });
      if (isConfirmed) await store.dispatch(getModel(activity).deprecate(), { addToUndoStack: false });
      return isConfirmed;
    },
  };
}

export type CommentTools = ReturnType<typeof makeCommentTools>;

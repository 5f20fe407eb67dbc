/** The components for both types of activity that `tavrinUiActivity` shows. */
import '/templates/activity/activityRows.css';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ValueChange } from '../../shared/records';
import { escapeMarkup, escapeTyped } from '../../shared/utils/html';
import { shorten } from '../../shared/utils/text';
import { getQuotedValues, makeCommentTools, maxMessageLength } from '../chat/comments';
import { getTranslateIdHead } from '../chat/place';
import type { ChatInput } from '../contracts';

const { TYPE, CREATED_IN } = activityTypes;

interface Bindings {
  activity$: ReadOnlyObservableValue<Activity>;
  chatInputLogic: ChatInput;
}

interface SystemBindings extends Bindings {
  dialogContainerKey?: string;
  showFullActivity?: boolean;
  hideActivityTimestamps$: ReadOnlyObservableValue<boolean>;
}

/** Returns a readable version of a change from one non-empty text to another. */
function getTextChange({ type, created_in, changedData }: Activity) {
  const { valueFrom, valueTo, valueFromAsString, valueToAsString } = (changedData?.text ?? {}) as ValueChange;
  // A change from or to an empty text has only one side to show, so it gets no comparison. The
  // sentence then has to carry the value itself.
  if (type !== TYPE.UPDATED_AT || created_in !== CREATED_IN.LIST_ENTRY || !valueFrom || !valueTo) return undefined;
  return { from: valueFromAsString ?? valueFrom, to: valueToAsString ?? valueTo };
}

/**
 * Gives the opening and closing tag to put around a name. With an empty `href` the attribute is
 * left out, so the name keeps its element and class but leads nowhere. The address is escaped for
 * use in the attribute, whereas `className` goes in unchanged, so pass only fixed strings as the
 * calls below do.
 */
const linkTo = (href: string, className = '') => [`<a ${href && `href="${escapeMarkup(href)}"`} class="${className}">`, '</a>'] as const;

lazyModule('tavrin.dialogs')
  .component('tavrinSystemActivity', {
    templateUrl: '/templates/activity/tavrin-system-activity',
    controller: inject(
      ['$attrs', '$filter', '$injector', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad', 'TavrinUrlService'],
      ($attrs, $filter, $injector, $scope, $translate, tavgularComponentBindings, { makeDialog }, urls) => {
        // `showFullActivity` is taken once as a plain value, so the functions below keep the same
        // mode for the life of the component. Updates of the sentence come from the two
        // observables.
        const { activity$, chatInputLogic, dialogContainerKey, showFullActivity, hideActivityTimestamps$ } =
          tavgularComponentBindings<SystemBindings>($scope, $attrs, {
            activity$: '$',
            chatInputLogic: '*',
            dialogContainerKey: '?*',
            showFullActivity: '?*',
            hideActivityTimestamps$: '$',
          });
        // In the short form a changed text is handed to the template as a pair of old and new
        // text. In the full form there is no pair, so `getSentence` keeps the values in the
        // sentence.
        const textChange$ = computed($scope, [activity$], (activity) => (showFullActivity ? undefined : getTextChange(activity)));
        const formatDate = (filter: string, date: string) => escapeMarkup($filter<(date: string) => string>(filter)(date));
        const linkToList = (list?: { shortId?: string; name?: string }) =>
          linkTo(list?.shortId ? urls.getListHref({ listShortId: list.shortId, listName: list.name, includeView: false }) : '');

        // Builds the HTML of the sentence. The formatter chooses a translation and its values, and
        // `wrapValues` supplies the tags that go around each of them. The timestamp is part of the
        // closing piece of `user`, so it stands right after the name. With `hasDiff` the values
        // are left out, because `textChange$` already supplies them.
        function getSentence(activity: Activity, hideTimestamp: boolean, hasDiff: boolean) {
          const { created_at, listShortId, listEntryShortId: entryAllId, listEntryDisplayString: entryName, changedData } = activity;
          const time = `<span class="tavrin-activity-timestamp" title="${formatDate('dateLocale', created_at)}">${formatDate('dateLocaleHumanized', created_at)}</span>`;
          const { translateId, translateValues } = $injector.get('TavrinSharedActivityFormatter').getTranslationParamsForActivity({
            activity,
            translateIdHead: getTranslateIdHead(chatInputLogic.modus),
            userSettings: $injector.get('AuthenticationService').getUserSettings(),
            defaultValues: $injector.get('TavrinActivityService').getFormatterDefaults(chatInputLogic.list$.getValue()),
            shortenStrings: !showFullActivity,
            detailed: Boolean(showFullActivity),
            withoutValues: hasDiff,
            wrapValues: {
              ...getQuotedValues($injector),
              user: [
                '<span class="tavrin-activity-header"><span class="tavrin-activity-user">',
                `</span> ${hideTimestamp ? '' : time}</span>`,
              ],
              entry: linkTo(
                entryAllId ? urls.getEntryHref({ listShortId, entryAllId, entryName }) : '',
                activity.listEntryDeprecated_at ? 'strike-through' : '',
              ),
              list: linkToList({ shortId: listShortId, name: activity.listName }),
              listFrom: linkToList(changedData?.listFrom),
              listTo: linkToList(changedData?.listTo),
            },
          });
          const sentence = $translate.instant(translateId, translateValues);
          // With a comparison to follow, the closing dots become a colon: "changed the text." and
          // "changed the text..." both end up as "changed the text:". A sentence without a final
          // dot stays as it is.
          return hasDiff ? sentence.replace(/\.{1,3}$/, ':') : sentence;
        }

        // `sentence$` also depends on `followToday`, whose value its callback ignores. The
        // humanized time goes out of date even if the activity stays the same, so it needs this
        // extra reason to be computed again.
        expose($scope, {
          dialogContainerKey,
          showFullActivity,
          textChange$,
          sentence$: computed(
            $scope,
            [activity$, hideActivityTimestamps$, textChange$, followToday($scope)],
            (activity, hideTimestamp, textChange) => getSentence(activity, hideTimestamp, Boolean(textChange)),
            { distinctUntilChanged: true },
          ),
          // The dialog receives the observables and not their present values, so it can follow
          // later changes. The full form has no further details to open, hence null.
          getDetailsDialog: () =>
            showFullActivity
              ? null
              : makeDialog('tavrin.dialogs', 'ActivityDetailsDialog')({ activity$, hideActivityTimestamps$, chatInputLogic }),
          /** Lets links in the text open their target instead of the activity details. */
          keepLinkClick: (event: JQuery.ClickEvent) => event.target.closest('a')?.setAttribute('tavrin-ui-dialog-toggle-ignore', ''),
        });
      },
    ),
  })

  .component('tavrinActivityComment', {
    templateUrl: '/templates/activity/tavrin-activity-comment',
    controller: inject(
      [
        '$attrs',
        '$element',
        '$injector',
        '$scope',
        '$translate',
        'SharedChatService',
        'tavgularComponentBindings',
        'TavrinUrlService',
        'utils',
      ],
      ($attrs, $element, $injector, $scope, $translate, chat, tavgularComponentBindings, urls, utils) => {
        const { activity$, chatInputLogic } = tavgularComponentBindings<Bindings>($scope, $attrs, { activity$: '$', chatInputLogic: '*' });
        const { list$, listEntry$, replyTo$ } = chatInputLogic;
        const comments = makeCommentTools($injector);
        const distinct = { distinctUntilChanged: true };
        comments.resumeEdit(activity$.getValue(), () => $element);
        const isExpanded$ = ObservableValue(false);
        // A message of exactly `maxMessageLength` characters is still shown whole, and a missing
        // one counts as length 0. Once `expand` has run, this stays false, as nothing here
        // collapses the comment again.
        const isShortened$ = computed(
          $scope,
          [activity$, isExpanded$],
          ({ message }, isExpanded) => !isExpanded && (message?.length ?? 0) > maxMessageLength,
        );

        /** Returns links to the place of a comment, unless it is the place of the feed. */
        function getContextLinks({ listId, listShortId, listName, listEntryShortId: entryAllId, ...activity }: Activity) {
          // The list comes before the entry, and each is left out if the feed is already bound to
          // one. A comment on an entry thus gets two links in a feed without list and entry, but
          // only the entry link in the feed of a list. Both observables are read without being
          // followed, so the links are only computed again when the activity changes.
          const links = [];
          if (listShortId && !list$.getValue()) {
            links.push({ href: urls.getListHref({ listShortId, listName, includeView: false }), text: shorten(listName, 50) });
          }
          if (entryAllId && !listEntry$.getValue()) {
            const list = $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[listId ?? -1];
            // An empty display string also leads to the translated fallback, and only that
            // fallback is put in lower case.
            const title =
              activity.listEntryDisplayString ||
              $translate
                .instant('LIST_ENTRIES.UNTITLED_ENTRY_DYNAMIC', { entryName: utils.getListEntryNameForList({ list }) })
                .toLowerCase();
            const isArchived = Boolean(activity.listEntryDeprecated_at);
            links.push({ href: urls.getEntryHref({ listShortId, entryAllId }), text: shorten(title, 50), isArchived });
          }
          return links;
        }

        expose($scope, {
          activity$,
          chatInputLogic,
          list$,
          hasLongPress: $injector.get('tavrinIsOnMobile'),
          isOwn: comments.isOwn,
          canEdit: comments.canEdit,
          getUserString: chat.getUserStringForActivity,
          isShortened$,
          expand: () => isExpanded$.setValue(true),
          messageHtml$: computed(
            $scope,
            [activity$, isShortened$],
            ({ message, deprecated_at }, isShortened) => {
              // This check comes first so that a deleted comment shows the notice even if its
              // message is still there.
              if (deprecated_at) return $translate.instant('DELETED_COMMENT_MESSAGE');
              // The order matters: cutting the text after escaping could split a character entity,
              // and escaping after `decorate` would turn its markup into visible text. `decorate`
              // is also told whether the text was cut.
              return message
                ? comments.decorate(escapeTyped(isShortened ? shorten(message, maxMessageLength) : message), { isShortened })
                : '';
            },
            distinct,
          ),
          contextLinks$: computed($scope, [activity$], getContextLinks, distinct),
          reply: () => replyTo$.setValue(activity$.getValue()),
          startInlineEdit: () => comments.startInlineEdit($element),
          getTextToEdit: () => comments.getTextToEdit($scope, activity$),
          // An empty message ends here without being saved, so clearing the text does not delete
          // the comment.
          saveMessage: (message: string, oldMessage: string) => message && comments.saveMessage(activity$.getValue(), message, oldMessage),
          copyMessage: () => utils.copyToClipboardWithToast(activity$.getValue().message ?? ''),
          deprecateActivity: () => comments.confirmAndDelete(activity$.getValue()),
        });
      },
    ),
  });

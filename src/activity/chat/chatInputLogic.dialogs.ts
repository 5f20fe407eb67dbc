import { ObservableValue } from '../../binding/observableValue';
import type { AudioRecorder } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes } from '../../shared/constants/activities';
import type { Activity } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ChatInput, PendingEnrichment } from '../contracts';

const { LIST_ENTRY, LIST, WORKSPACE, USER } = activityModes;
const nothing = () => ObservableValue(null);

/** Attachments that have not been sent yet, by user and place. The text is stored by the input itself. */
const waitingEnrichments = new Map<string, PendingEnrichment[]>();

lazyModule('tavrin.dialogs').factory(
  'ChatInputLogic',
  inject(['$injector'], ($injector) => ({ listEntry$ = nothing(), list$ = nothing(), workspace$ = nothing() } = {}) => {
    const [entry, list, workspace] = [listEntry$.getValue(), list$.getValue(), workspace$.getValue()];
    const keyParts = [workspace && `--workspace--${workspace.id}`, list && `--list--${list.id}`, entry && `--list-entry--${entry.uuid}`];
    const { onChange, triggerChange } = ChangeCallbackMixin<Activity>();

    const getUniqueKey = (postfix: string) => `tavrin-chat${keyParts.filter(Boolean).join('')}--${postfix}`;
    // another user may sign in after the session has ended
    const userId = $injector.get('AuthenticationService').getCurrentUserId();
    const enrichmentsKey = `${userId}--${getUniqueKey('enrichments')}`;
    const enrichments$ = ObservableValue<PendingEnrichment[]>(waitingEnrichments.get(enrichmentsKey) ?? []);
    enrichments$.onChange((enrichments) => void waitingEnrichments.set(enrichmentsKey, enrichments));

    const input: ChatInput = {
      listEntry$,
      list$,
      workspace$,
      modus: entry ? LIST_ENTRY : list ? LIST : workspace ? WORKSPACE : USER,
      message$: ObservableValue(''),
      enrichments$,
      replyTo$: ObservableValue<Activity | null>(null),
      audioRecorder$: ObservableValue<AudioRecorder | null>(null),
      isShown$: ObservableValue(false),
      getUniqueKey,
      onCommentCreated: onChange,

      async create() {
        const message = input.message$.getValue();
        const enrichments = input.enrichments$.getValue();
        const parentUUID = input.replyTo$.getValue()?.uuid ?? null;
        if (input.modus === USER || (message === '' && enrichments.length === 0)) return undefined;

        // clear the input first, so that pressing Enter again does not send it twice
        input.message$.setValue('');
        input.replyTo$.setValue(null);
        input.enrichments$.setValue([]);
        const comment = await $injector.get('SharedChatService').createComment({
          message,
          enrichments,
          parentUUID,
          listId: list$.getValue()?.id ?? null,
          listEntryUuid: listEntry$.getValue()?.uuid ?? null,
          workspaceId: workspace$.getValue()?.id ?? null,
        });
        if (!comment) return undefined;
        triggerChange(comment);
        return comment;
      },
    };
    return input;
  }),
);

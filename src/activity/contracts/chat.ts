import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { AudioRecorder } from '../../files/contracts';
import type { Activity, Enrichment, List, ListEntry, Workspace } from '../../shared/records';

/** An attachment in the comment input that has not been sent yet. */
export interface PendingEnrichment extends Omit<Enrichment, 'file' | 'created_at'> {
  created_at?: string;
  /** The file to upload. */
  file?: File;
  fileUUID?: string;
  /** For display only. */
  listEntry?: ListEntry;
}

/** The place of comments. If several are set, the most specific one counts. */
export interface ChatPlace {
  list$: ReadOnlyObservableValue<List | null | undefined>;
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
}

/** The state that a feed or chat shares with its comment input. */
export interface ChatInput extends ChatPlace {
  /** One of `activityModes`, fixed at creation. */
  modus: string;
  message$: ObservableValue<string>;
  replyTo$: ObservableValue<Activity | null>;
  enrichments$: ObservableValue<PendingEnrichment[]>;
  audioRecorder$: ObservableValue<AudioRecorder | null>;
  /** Whether the comment input is shown. Some feeds have none, and users with read access cannot comment. */
  isShown$: ObservableValue<boolean>;
  /** Returns a storage key that is unique to the place. */
  getUniqueKey(postfix: string): string;
  /** Clears the input and sends its content. Resolves to undefined if there was nothing to send. */
  create(): Promise<Activity | undefined>;
  onCommentCreated(callback: (comment: Activity) => void): Unsubscribe;
}

export interface SharedChatService {
  /** A colour for each user id. The colours change with every page load. */
  userColors$: ReadOnlyObservableValue<Readonly<Record<number, string>>>;
  /** Returns null if the comment is empty or has no place. A comment that fails stays in the action queue with its error. */
  createComment(comment: {
    message: string;
    enrichments: readonly PendingEnrichment[];
    parentUUID?: string | null;
    listId?: number | null;
    listEntryUuid?: string | null;
    workspaceId?: number | null;
  }): angular.IPromise<Activity> | null;
  openChatForActivity(activity: Activity): angular.IPromise<unknown>;
  openChatForWorkspace(workspace: Workspace): angular.IPromise<unknown>;
  getEnrichmentSummaryDisplayString(enrichments: readonly Enrichment[]): string;
  /** Returns the comment as one line of plain text. */
  getCommentDisplayString(activity?: Activity | null): string;
  getUserStringForActivity(activity?: Activity | null): string;
  parseUrlsFromText(text: unknown): string[];
  parseLinkEnrichmentsFromText(text: unknown): (PendingEnrichment & { data: { url: string } })[];
  parseEntryUrl(url: unknown): { listShortId: string; entryAllId: string } | null;
  isPrivateChatWorkspace(workspace?: Workspace | null): boolean;
}

export interface ChatScrollPositionCache {
  has(key: string): boolean;
  /** Returns 0 if no position is stored. */
  get(key: string): number;
  set(key: string, position: number): void;
  unset(key: string): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ChatScrollPositionCache: ChatScrollPositionCache;
    // In the lazy module "tavrin.dialogs".
    ChatInputLogic: (place?: Partial<ChatPlace>) => ChatInput;
    SharedChatService: SharedChatService;
  }
}

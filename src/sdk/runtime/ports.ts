import { isPlainObject } from 'lodash-es';
import type {
  AbortRequestService,
  BroadcastRequest,
  CommandRequest,
  Commands,
  DispatchRequest,
  LoaderTable,
  LoadRequest,
  OptimisticState,
  SdkEvent,
  SdkMessage,
  SdkPort,
  SdkResponse,
  SerializedError,
  TavrinFetch,
} from '../types';
import { makeFollowedLists } from './followedLists';
import { makeFollowedTrees } from './followedTrees';

type Request = DispatchRequest | LoadRequest | CommandRequest | BroadcastRequest;

/** The handlers for requests from the pages. */
export interface RequestHandlers {
  optimisticState: Pick<OptimisticState, 'dispatch' | 'rollbackTransaction'>;
  loaders: Partial<LoaderTable>;
  commands: Commands;
  tavrinFetch: Pick<TavrinFetch, 'put' | 'buildUrl'>;
  AbortRequestService: Pick<AbortRequestService, 'isAbortError'>;
}

/** The page's contracts define the types of identifiers and parameters. */
type LoadersByName = Record<string, Record<string, (identifiers: unknown, params: unknown) => unknown>>;

const broadcastPaths: Record<BroadcastRequest['resource'], string> = {
  WORKSPACE: '/workspaces/:id/broadcast',
  LIST: '/lists/:id/broadcast',
  LIST_ENTRY: '/lists/:listId/entries/:uuid/broadcast',
};

const travellingFields = ['name', 'stack', 'message', 'code', 'description', 'descriptionId', 'descriptionValues'] as const;

export function serializeError(failure: unknown): SerializedError {
  const error = failure as SerializedError | null | undefined;
  const fields = travellingFields.filter((field) => error?.[field] !== undefined);
  return Object.fromEntries(fields.map((field) => [field, error?.[field]]));
}

const doesNotExist = (name: string): SerializedError => ({ message: `This function does not exist: ${name}` });

/** Returns the table's own function with this name. The name comes from the page, so inherited members must not be found. */
const member = <Value>(table: Record<string, Value> | undefined, name: string) =>
  table && Object.hasOwn(table, name) ? table[name] : undefined;

/** Manages the ports of all open pages and sends messages to them. Set `isInPage` if the SDK runs in the window of its only page. */
export function makePorts({ isInPage, onUserActivity }: { isInPage: boolean; onUserActivity?(): void }) {
  const openPorts: SdkPort[] = [];
  const { followTree, abridge } = makeFollowedTrees();
  const { follow: showList, isFollowedBy: isShownBy } = makeFollowedLists();
  const isListShown = (listId: number) => openPorts.some((port) => isShownBy(port, listId));

  function post(port: SdkPort, message: SdkMessage) {
    message.sentByTavrinSDK = true;
    if (port.tavrinPostMessage) port.tavrinPostMessage(message);
    else if (isInPage) (port as Window).postMessage(message, '*');
    else port.postMessage(message);
  }

  const sendEvent = (port: SdkPort, event: SdkEvent) => post(port, { type: 'event', event });

  function emitEvent(event: SdkEvent) {
    const abridgedFor = abridge(event);
    for (const port of openPorts) {
      const abridged = abridgedFor(port);
      if (abridged) sendEvent(port, abridged);
    }
  }

  /** Handles the requests from a port. */
  function serve(port: SdkPort, { optimisticState, loaders, commands, tavrinFetch, AbortRequestService }: RequestHandlers) {
    const transactionIds = new Set<string>();

    /** Takes back the transactions that the page can no longer commit. Other pages would show their changes, but none would be saved. */
    function end() {
      // keep the listeners of the port, so that pending requests still get a response
      const index = openPorts.indexOf(port);
      if (index >= 0) openPorts.splice(index, 1);
      for (const transactionId of transactionIds) {
        // fails for those that have ended
        optimisticState.rollbackTransaction({ transactionId }).catch(() => {});
      }
      transactionIds.clear();
    }

    /**
     * Never logs parameters, payloads or messages, because they can contain passwords. Results that cannot be cloned are reported as
     * errors.
     */
    async function respond({ type, messageId }: Request, run: () => unknown, report: (error: unknown) => void) {
      const response = { type: type.replace('Request', 'Response') as SdkResponse['type'], messageId };
      try {
        post(port, { ...response, result: await run() });
      } catch (error) {
        report(error);
        post(port, { ...response, error: serializeError(error) });
      }
    }

    function handle(request: Request) {
      const { messageId } = request;
      if (messageId === null || messageId === undefined) {
        console.error(`Got ${request.type.replace('Request', '')} request without messageId.`);
        return;
      }
      if (request.type === 'dispatchRequest') {
        const { params } = request;
        if (params?.transactionId) transactionIds.add(params.transactionId);
        void respond(
          request,
          () => optimisticState.dispatch(params),
          (error) => console.error('Dispatch error', messageId, params?.action, error),
        );
      } else if (request.type === 'loadRequest') {
        const { resource, function: name, identifiers, params } = request;
        const load = member(member(loaders as LoadersByName, resource), name);
        if (!load) return post(port, { type: 'loadResponse', messageId, error: doesNotExist(name) });
        void respond(
          request,
          () => load(identifiers, params),
          (error) => {
            if (!AbortRequestService.isAbortError(error)) console.error('Load error', { messageId, resource, name, identifiers }, error);
          },
        );
      } else if (request.type === 'commandRequest') {
        const { function: name, params } = request;
        const command = member(commands, name) as ((parameter: unknown, port: SdkPort) => unknown) | undefined;
        if (!command) return post(port, { type: 'commandResponse', messageId, error: doesNotExist(name) });
        void respond(
          request,
          () => command(params, port),
          (error) => console.error('Command error', { messageId, name }, error),
        );
      } else {
        const { resource, identifiers, message } = request;
        void respond(
          request,
          () => {
            const path = member(broadcastPaths, resource);
            if (!path) throw new Error(`Nothing can be broadcast to ${resource}.`);
            return tavrinFetch.put(tavrinFetch.buildUrl(path, identifiers), message);
          },
          (error) => console.error('broadcast error', { messageId, resource, identifiers }, error),
        );
      }
    }

    function receive(message: unknown) {
      if (!isPlainObject(message) || (message as SdkMessage).sentByTavrinSDK !== true) return;
      const { type } = message as SdkMessage;
      if (type === 'disconnect') {
        end();
      } else if (type === 'userActivity') {
        onUserActivity?.();
      } else if (type === 'dispatchRequest' || type === 'loadRequest' || type === 'commandRequest' || type === 'broadcastRequest') {
        handle(message as Request);
      }
    }

    if (!openPorts.includes(port)) openPorts.push(port);
    if (port.tavrinOnPostMessage) {
      port.tavrinOnPostMessage((event) => receive(event.data));
    } else {
      port.addEventListener('message', (event) => {
        // frames and other windows can also post messages to the page's window
        if (!isInPage || event.source === port) receive(event.data);
      });
    }
  }

  return { openPorts, sendEvent, emitEvent, followTree, showList, isListShown, serve };
}

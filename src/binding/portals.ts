/*
 * Shows content that is declared in one place of the page inside a host element in another place.
 * The service keeps one observable list of portals per key, either global or in a namespace.
 * Portals add their element to such a list, and a host follows the list of its key and shows the
 * last element. A host's own content is added to the same list with the lowest normal priority.
 * Elements are moved between hosts and not rendered again, so their state survives.
 */
import { sortBy } from 'lodash-es';
import { inject } from '../framework/injectables';
import { jQuery } from '../framework/jquery';
import { module } from '../framework/modules';
import type { ObservableValue as Observable, Portal, TavPortalService } from './contracts';
import { ObservableValue } from './observableValue';
import { onScopeEnd } from './screen';
import { isAttributeTruthy } from './utils/attributes';
import { uniqueId } from './utils/uniqueId';

/**
 * Each list is sorted by ascending priority, so the portal to show is the last one.
 */
type Portals = Map<string, Observable<Portal[]>>;

/** The priority of a host's default content. Any normal portal replaces it. */
const defaultPriority = -1;

interface NamespaceController {
  namespace: string;
}

function makePortalService(): TavPortalService {
  const globalPortals: Portals = new Map();
  const namespaces = new Map<string, Portals>();

  // Creates the list on first use, so a host may ask for a key before any portal has it, and the
  // other way round. Without a namespace the global lists are used; a namespace that is not
  // registered throws.
  function findPortals(key: string, namespace?: string): Observable<Portal[]> {
    const portals = namespace === undefined ? globalPortals : namespaces.get(namespace);
    if (!portals) throw new Error('Namespace not registered');
    const known = portals.get(key);
    if (known) return known;
    const portals$ = ObservableValue<Portal[]>([]);
    portals.set(key, portals$);
    return portals$;
  }

  return {
    getPortals$: ({ key, namespace }) => findPortals(key, namespace).readOnly(),

    addPortal({ key, namespace, element, priority = 0 }) {
      const portals$ = findPortals(key, namespace);
      const portal: Portal = { id: uniqueId('tav-portal-'), element, priority };
      // `sortBy` is stable, so a new portal comes after those of equal priority. Adding c with 0
      // to a (0) and b (5) gives a, c, b.
      portals$.setValue(sortBy([...portals$.getValue(), portal], 'priority'));
      // Reads the list when it is called, so portals added in the meantime stay.
      return () => portals$.setValue(portals$.getValue().filter(({ id }) => id !== portal.id));
    },

    initNamespace(namespace) {
      const portals: Portals = new Map();
      namespaces.set(namespace, portals);
      return () => {
        // The name may have been registered again before this runs, since the directive delays the
        // call. Then the newer lists must stay.
        if (namespaces.get(namespace) === portals) namespaces.delete(namespace);
      };
    },

    isNamespaceAvailable: (namespace) => namespaces.has(namespace),
  };
}

/**
 * A missing attribute counts as 0 without a warning, while text that does not start with an
 * integer gives 0 with one. "5px" is read as 5.
 */
function readPriority(text: string | undefined): number {
  if (text === undefined) return 0;
  const priority = Number.parseInt(text, 10);
  if (!Number.isNaN(priority)) return priority;
  console.warn('Invalid portal priority', text);
  return 0;
}

module('tavgular')
  .factory('TavPortalService', inject([], makePortalService))
  .directive(
    'tavPortalNamespace',
    inject([], () => ({
      restrict: 'A',
      controllerAs: 'namespaceController',
      controller: inject(
        ['$attrs', '$scope', 'TavPortalService', 'tavgularBindings'],
        function (this: NamespaceController, $attrs, $scope, { initNamespace }, tavgularBindings) {
          this.namespace = tavgularBindings<NamespaceController>($scope, $attrs, { namespace: '*tavPortalNamespace' }).namespace;
          // Registered in the controller, because it runs before the portals and hosts inside are
          // linked, and they need the namespace by then.
          const end = initNamespace(this.namespace);
          // wait until the portals and hosts inside have been removed
          onScopeEnd($scope, () => setTimeout(end));
        },
      ),
    })),
  )
  .directive(
    'tavPortal',
    inject(['$interpolate', 'TavPortalService'], ($interpolate, { addPortal, isNamespaceAvailable }) => ({
      restrict: 'E',
      transclude: 'element',
      // runs before the directives of the content, which belong to its copy
      priority: 500,
      terminal: true,
      require: '?^^tavPortalNamespace',
      link(scope, _anchor, attributes, controller: NamespaceController | null, transclude) {
        // The attributes still hold their raw text here, because AngularJS interpolates them at a
        // lower priority, on the copy. The result is read once and does not follow later changes.
        const read = (name: string): string | undefined =>
          attributes[name] === undefined ? undefined : $interpolate(attributes[name])(scope);
        const key = read('key');
        if (!key) {
          console.error('tavPortal: key is required');
          return;
        }

        // `use-global-namespace` wins over the `namespace` attribute, which wins over the
        // enclosing namespace.
        let namespace = controller?.namespace;
        const ownNamespace = read('namespace');
        if (isAttributeTruthy(attributes, 'useGlobalNamespace')) namespace = undefined;
        else if (ownNamespace !== undefined) {
          // Checked first, because `addPortal` would throw. The check is not repeated, so the
          // namespace must exist when the portal is linked.
          if (!isNamespaceAvailable(ownNamespace)) return;
          namespace = ownNamespace;
        }

        transclude!((clone) => {
          const remove = addPortal({ key, namespace, element: clone![0], priority: readPriority(read('priority')) });
          onScopeEnd(scope, () => {
            // Taken off the list first, so that a host can switch to other content before the
            // element is destroyed.
            remove();
            clone!.remove();
          });
        });
      },
    })),
  )
  .directive(
    'tavPortalHost',
    inject(['TavPortalService'], ({ addPortal, getPortals$ }) => ({
      restrict: 'E',
      require: '?^^tavPortalNamespace',
      link(scope, host, attributes, controller: NamespaceController | null) {
        const { key } = attributes;
        if (!key) {
          console.error('tavPortalHost: key is required');
          return;
        }
        // portals in a dialog are only available there, but a host in a dialog can show one of the page
        const isGlobal = isAttributeTruthy(attributes, 'useGlobalNamespace');
        const namespace = isGlobal ? undefined : controller?.namespace;
        const ownContent = document.createElement('tav-default-portal');
        // Moves the nodes instead of copying them, so their bindings keep working. The spread
        // takes a fixed list first, because `childNodes` shrinks during the move.
        ownContent.append(...host[0].childNodes);
        const removeOwnContent = addPortal({ key, namespace, element: ownContent, priority: defaultPriority });
        const portals$ = getPortals$({ key, namespace });

        let shown: HTMLElement | undefined;
        const end = portals$.stream((portals) => {
          const next = portals.at(-1)?.element;
          // do not touch content that is already here, so that it keeps its focus and scroll position
          if (next === shown && shown?.parentNode === host[0]) return;
          // `detach` keeps the listeners and data for a later return, unlike `remove`. The parent
          // is checked because another host may have taken the element.
          if (shown?.parentNode === host[0]) jQuery(shown as HTMLElement).detach();
          shown = next;
          if (shown) host[0].append(shown);
        });

        onScopeEnd(scope, () => {
          // Stops following first, or removing the own content would make this host show another
          // portal while it ends.
          end();
          removeOwnContent();
          jQuery(ownContent).remove();
          // keep the portals, because another host may show them
          for (const { element } of portals$.getValue()) {
            // Content left inside would lose its jQuery data and listeners when the host is
            // removed. Elements that have already moved to another host are not touched.
            if (host[0].contains(element)) jQuery(element).detach();
          }
        });
      },
    })),
  );

import { reactionTime } from '../../binding/utils/reactionTime';
import type { Injector } from '../../framework/injectables';
import type { ListEntry, Uuid } from '../../shared/records';

/** Passes a click on to "Add an entry" if somebody else's row has just taken its place. The press decides, however long it lasts. */
export function guardPlaceOfAddEntry($injector: Injector) {
  const arrived = new Set<Uuid>();
  return {
    noteRow({ uuid, updated_by }: ListEntry) {
      if (updated_by === $injector.get('AuthenticationService').getCurrentUserId()) return;
      arrived.add(uuid);
      setTimeout(() => arrived.delete(uuid), reactionTime);
    },

    redirectClicks(container: JQLite, selectorOfAddEntry: string) {
      let pressed = '';
      const findEntry = ({ target }: Event) => (target as Element).closest('[list-entry-uuid]')?.getAttribute('list-entry-uuid') ?? '';
      function redirect(event: MouseEvent) {
        event.stopPropagation();
        // the first click of several has added the entry, whose editor keeps the focus
        if (event.detail > 1) return event.preventDefault();
        // after many new rows, it may be too far down to be rendered
        const addEntry = container.find(selectorOfAddEntry)[0] ?? container[0];
        addEntry.dispatchEvent(new MouseEvent(event.type, event));
      }
      function onMouseDown(event: MouseEvent) {
        const uuid = findEntry(event);
        const isSecondPress = event.detail > 1 && pressed !== '' && uuid === pressed;
        pressed = '';
        if (!isSecondPress && !arrived.has(uuid)) return;
        redirect(event);
        pressed = uuid;
      }
      container[0].addEventListener('mousedown', onMouseDown, true);
      container[0].addEventListener('click', (event) => pressed && findEntry(event) === pressed && redirect(event), true);
    },
  };
}

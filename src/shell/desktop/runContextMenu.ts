import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

interface Bridge {
  menu?: { setContextMenu?: () => void };
}

/** The desktop shell brings the menu of the right mouse button along; it waits for the page. */
const setContextMenu = inject(['$window'], ($window) => {
  const { menu } = ($window as { tavrinElectron?: Bridge }).tavrinElectron ?? {};
  try {
    menu?.setContextMenu?.();
  } catch (error) {
    console.error('Failed to set context menu:', error);
  }
});

runBlock('tavrin.desktop', 'contextMenu', setContextMenu);

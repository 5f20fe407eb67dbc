import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { type DesktopBridge, getDesktopBridge } from '../../shell/contracts/desktopBridge';

const size = 32;
const textDiagonal = 28;

/** Draws a red circle with the count, for the taskbar button. */
function drawOverlay(count: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'red';
  context.arc(size / 2, size / 2, size / 2, 0, 2 * Math.PI);
  context.fill();

  const text = count > 99 ? '99+' : String(count);
  context.font = `bold ${size}px sans-serif`;
  const fontSize = Math.floor((size * textDiagonal) / Math.hypot(context.measureText(text).width, size));
  Object.assign(context, { font: `bold ${fontSize}px sans-serif`, fillStyle: 'white', textAlign: 'center', textBaseline: 'middle' });
  context.fillText(text, size / 2, size / 2 + 1);
  return canvas.toDataURL('image/png');
}

export function showUnreadCount({ is, icon, dock }: DesktopBridge, count: number) {
  if (!is?.windows) dock?.setBadgeCount?.(count);
  else if (count === 0) icon?.setOverlayIconFromDataURL?.(null, '');
  else icon?.setOverlayIconFromDataURL?.(drawOverlay(count), `${count} notification${count > 1 ? 's' : ''}`);
}

runBlock(
  'tavrin.desktop',
  'badgeIcon',
  inject(['$injector'], ($injector) => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    const notifications = $injector.get('NotificationService');
    const update = () => showUnreadCount(bridge, notifications.getNewNotificationsCount({ isMuted: false }));
    update();
    notifications.onChange(update);
  }),
);

import { module } from '../../framework/modules';

module('tavrin.ui').constant('TavrinBadgeEvents', {
  rendered: 'tavrin-badge-rendered',
  rerender: 'tavrin-badge-rerender',
  titleEditModeChanged: 'tavrin-badge-title-edit-mode-changed',
  editStatusChanged: 'tavrin-badge-edit-status-changed',
  goIntoTitleEditMode: 'tavrin-badge-go-into-title-edit-mode',
  setEditStatus: 'tavrin-badge-set-edit-status',
  detached: 'tavrin-detached-from-dom-for-later-reuse',
});

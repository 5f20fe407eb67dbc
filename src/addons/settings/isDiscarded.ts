import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { CloseRequest } from '../../ui/contracts';

/**
 * Whether the settings page of an add-on closes without saving. Only the page that takes its place beside the list of add-ons
 * saves without a button: it belongs to an add-on that is on already.
 */
export const isDiscarded = ({ isCancel, reasonToClose }: Pick<CloseRequest, 'isCancel' | 'reasonToClose'>) =>
  isCancel && reasonToClose !== reasonsToCloseDialog.replacedDetailsDialogs;

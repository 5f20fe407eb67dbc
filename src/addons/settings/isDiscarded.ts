import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { CloseRequest } from '../../ui/contracts';

/**
 * Returns whether the settings page of an add-on closes without saving. Pages save without a button only if another page replaces them
 * beside the list of add-ons, which happens for add-ons that are already enabled.
 */
export const isDiscarded = ({ isCancel, reasonToClose }: Pick<CloseRequest, 'isCancel' | 'reasonToClose'>) =>
  isCancel && reasonToClose !== reasonsToCloseDialog.replacedDetailsDialogs;

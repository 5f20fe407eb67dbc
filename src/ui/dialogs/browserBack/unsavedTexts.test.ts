import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { dialogKit } from '../../testing/dialogs';
import '../../shortcuts';
import '../../testing/allWidgets';
import '../index';

test.each(['tavrinIsOnMobilePhone', 'tavrinIsOnTablet'])('offers the texts of an ended page before a dialog opens: %s', async (device) => {
  const create = vi.fn();
  dialogKit({
    tavrinIsOnMobile: true,
    [device]: true,
    AuthenticationService: { isAuthenticated$: ObservableValue(true), isRegistered$: ObservableValue(true) },
    TextDrafts: { whenTabsAreKnown: Promise.resolve(), get: () => ({ text: 'Typed' }) },
    ToastService: { toasts$: ObservableValue([]), create },
  });
  await vi.waitFor(() => expect(create).toHaveBeenCalledWith(expect.objectContaining({ message: 'Typed' })));
});

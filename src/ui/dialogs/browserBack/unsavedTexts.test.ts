import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { toDraftText } from '../../../binding/texts/valueDraft';
import { dialogKit } from '../../testing/dialogs';
import '../../shortcuts';
import '../../testing/allWidgets';
import '../index';

test.each(['tavrinIsOnMobilePhone', 'tavrinIsOnTablet'])('offers the texts of an ended page before a dialog opens: %s', async (device) => {
  const create = vi.fn();
  const drafts = [toDraftText([{ name: 'New field', texts: ['Typed'] }])];
  dialogKit({
    tavrinIsOnMobile: true,
    [device]: true,
    AuthenticationService: {
      getCurrentUserId: () => 7,
      isAuthenticated: () => true,
      isAuthenticated$: ObservableValue(true),
      isRegistered$: ObservableValue(true),
    },
    TextDrafts: { whenTabsAreKnown: Promise.resolve(), get: () => drafts[0] ?? null, remove: () => drafts.pop() },
    ToastService: { toasts$: ObservableValue([]), create },
  });
  const rows = [expect.objectContaining({ title: 'New field', text: 'Typed' })];
  await vi.waitFor(() => expect(create).toHaveBeenCalledWith(expect.objectContaining({ rows })));
});

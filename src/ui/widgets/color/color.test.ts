/*
 * Drives the colour dialog and the picker through the document, the way a user would click them.
 * The first test opens the dialog with different options and compares the number of swatches and
 * the way its promise settles; the second follows one choice from the click to the notification
 * and the repainted sample. Both run a digest in each polling round, because the dialog is
 * rendered asynchronously.
 */
import { expect, test, vi } from 'vitest';
import { categoryColors } from '../../../shared/constants/lists';
import { dialogKit } from '../../testing/dialogs';
import { draw } from '../../testing/kit';
import '../../dialogs';
import '../../shortcuts';
import '../list';
import '../scrollpane';
import './later';

const swatches = () => [...document.querySelectorAll<HTMLElement>('.tavrin-ui-color-select__blob')];

test('the dialog shows the palette, and returns a colour or clears it', async () => {
  const { injector, digest, settle } = dialogKit();
  const toggle = draw(injector, '<button style="position: fixed; top: 10px; left: 10px">Colour</button>');
  const { reasonsToCloseDialog } = injector.get('TavrinControlsShared');
  const outcome = vi.fn();

  // Waits at the end until the promise has settled and the swatches are gone, so that the next
  // call does not count swatches of the previous dialog.
  async function choose(options: object, act: (dialog: any) => unknown) {
    const dialog = injector.get('TavrinUiColorSelectDialog')(options);
    dialog.open({ toggleElement: toggle.element }).then(outcome, () => outcome('rejected'));
    await vi.waitFor(() => {
      digest();
      expect(swatches().length).toBeGreaterThan(0);
    });
    const count = swatches().length;
    act(dialog);
    await vi.waitFor(() => {
      digest();
      expect(outcome).toHaveBeenCalled();
      expect(swatches()).toHaveLength(0);
    });
    // `splice(0)` also empties the recorded calls; otherwise the next wait would be met by an old
    // outcome. One custom colour that is then cleared gives [1, null].
    return [count, ...outcome.mock.calls.splice(0)[0]];
  }
  const clickClear = () => document.querySelector<HTMLElement>('.tavrin-ui-dialog__footer .tavrin-ui-list__row')!.click();
  const short = categoryColors.filter((color) => !color.showOnlyInExtendedPicker);

  // Swatch 1 is compared with entry 1 of the full palette, so the first two entries must not be
  // reserved for the extended picker.
  expect(await choose({}, () => swatches()[1].click())).toEqual([short.length, categoryColors[1].colorHex]);
  expect(await choose({ extendedPicker: true }, (dialog) => dialog.submit())).toEqual([categoryColors.length, 'rejected']);
  expect(await choose({ colors: ['#123456'], nullable: true }, clickClear)).toEqual([1, null]);
  expect(await choose({ nullable: true }, (dialog) => dialog.submit())).toEqual([short.length, null]);
  for (const reason of [reasonsToCloseDialog.toggleButtonClicked, reasonsToCloseDialog.backButtonClicked]) {
    expect(await choose({ nullable: true }, (dialog) => dialog.submit(reason))).toEqual([short.length, 'rejected']);
  }
  await settle();
  toggle.release();
});

test('the picker shows the selected colour and notifies of a new one', async () => {
  const { injector, digest } = dialogKit();
  const onChange = vi.fn();
  const { element, release } = draw(injector, '<div><tavrin-ui-color-picker on-change="onChange(args)"></tavrin-ui-color-picker></div>', {
    onChange,
  });
  const sample = () => element.find('.tavrin-ui-color-blob').css('background-color');
  const before = sample();
  element.find('button')[0].click();
  await vi.waitFor(() => {
    digest();
    expect(swatches().length).toBeGreaterThan(3);
  });
  swatches()[3].click();
  // Comparing the whole list of calls also shows that opening the picker notifies nobody.
  await vi.waitFor(() => expect(onChange.mock.calls).toEqual([[{ colorHex: categoryColors[3].colorHex }]]));
  await vi.waitFor(() => expect(sample()).not.toBe(before));
  release();
});

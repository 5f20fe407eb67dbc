import { expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { testInjector } from '../../framework/testing';
import '../testing/all';

const toasts: any[] = [];
const injector = testInjector({
  modules: ['tavgular', 'kelbro.utils'],
  provide: {
    globals: { appType: 'pemmo' },
    ToastService: { create: (toast: object) => toasts.push(toast) && { dismiss() {} } },
    $translate: { instant: (id: string) => `[${id}]` },
    $sanitize: (html: string) => {
      if (html.includes('<')) throw new Error('cannot be read');
      return `safe ${html}`;
    },
  },
});
const utils = injector.get('utils');

test('combines the members for the page, the shared ones and those that depend on the edition', () => {
  const list = { resourceTags: [] };
  const parameters: any = { list };
  expect(utils.isTaskList(parameters)).toBe(false);
  expect(parameters.appType).toBe('pemmo');
  expect(utils.getListEntryNameForList({ amount: 2 })).toBe('[LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL]');
  expect(utils.getListEntryNameForList({ list: { itemName: 'Song' } })).toBe('Song');
  expect(utils.escapeHtml('<')).toBe('&lt;');
});

test('small functions', () => {
  const cases: [name: string, result: unknown, expected: unknown][] = [
    ['one slash goes', utils.normalizePath('/a//'), '/a/'],
    [
      'attributes',
      ['', 'true', 'open', 'false', '1', undefined].map((open) => utils.isAttributeTruthy({ open }, 'open')),
      [true, true, true, false, false, false],
    ],
    ['numbers', utils.createNumberArray({ start: 2, length: 3 }), [2, 3, 4]],
    [
      'connection',
      [200, 0, -1].map((status) => utils.stringifyConnection({ status })),
      ['', '[CONNECTION.SERVICE_UNAVAILABLE]', '[CONNECTION.OFFLINE]'],
    ],
    ['HTML', [utils.sanitizeHTML(undefined), utils.sanitizeHTML('text'), utils.sanitizeHTML('<b>')], ['', 'safe text', '&lt;b&gt;']],
    [
      'occurrences',
      [{ occurrence: { ruleId: 1 } }, { occurrence: { id: 2 } }, {}].map((entry: any) => utils.isVirtualOccurrence(entry)),
      [true, false, false],
    ],
    ['closest', [utils.selfOrClosest(jQuery('<p class="a">'), '.a').length, utils.selfOrClosest(jQuery('<p>'), '.a').length], [1, 0]],
    ['events', ['a b', ['a', 'b'], undefined].map((names) => utils.getNamespaceEventsFn('n')(names)), ['a.n b.n', 'a.n b.n', '.n']],
  ];
  for (const [name, result, expected] of cases) expect(result, name).toEqual(expected);
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => utils.createNumberArray({ length: -1 })).toThrow('length did not pass custom check');
  logged.mockRestore();
});

test('retries promises, and stops a sequence at the first failure', async () => {
  const fail = vi.fn(() => injector.get('$q').reject(new Error(`failure ${fail.mock.calls.length}`)));
  await expect(utils.executePromiseFn({ fn: fail, retries: 2 })).rejects.toThrow('failure 3');
  const never = vi.fn();
  await expect(utils.waterfall([() => 1, fail, never])).rejects.toThrow('failure 4');
  expect(never).not.toHaveBeenCalled();
  expect(await utils.waterfall([])).toBe(undefined);
});

test('scrolls an element into view with some space around it, and not further than necessary', () => {
  const pane = jQuery('<div tavrin-ui-scrollpane style="height: 200px; overflow: auto"><p style="margin: 0; height: 1000px"></p></div>');
  const element = jQuery('<i style="position: absolute; height: 20px"></i>').appendTo(pane.css('position', 'relative'));
  pane.appendTo(document.body);
  const cases: [top: number, from: number, to: number][] = [
    [190, 0, 60],
    [100, 0, 0],
    [100, 300, 50],
    [10, 300, 0],
  ];
  for (const [top, from, to] of cases) {
    element.css({ top });
    pane.scrollTop(from);
    utils.scrollIntoView({ element });
    expect(pane.scrollTop(), `${top} seen from ${from}`).toBe(to);
  }
  utils.scrollIntoView({ element: pane });
  expect(pane.scrollTop(), 'the pane itself').toBe(0);
  utils.scrollDown({ element: pane });
  expect(pane.scrollTop()).toBe(800);
  pane.remove();
});

test('copying shows a toast for success or failure, and always resolves', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  expect(await utils.copyToClipboardWithToast('text')).toBe(true);
  expect(await utils.copyToClipboardWithToast('')).toBe(false);
  expect(write.mock.calls).toEqual([['text']]);
  expect(toasts.map(({ type, timeout }) => [type, timeout])).toEqual([
    ['success', 2500],
    ['error', undefined],
  ]);
  await expect(utils.copyToClipboard(5 as any)).rejects.toThrow('Can only copy a string to the clipboard');
  write.mockRejectedValue(new DOMException('Write permission denied.', 'NotAllowedError'));
  const copy = vi.spyOn(document, 'execCommand').mockReturnValue(true);
  expect(await utils.copyToClipboardWithToast('text'), 'without the permission').toBe(true);
  copy.mockReturnValue(false);
  expect(await utils.copyToClipboardWithToast('text'), 'if nothing works').toBe(false);
  copy.mockRestore();
  write.mockRestore();
});

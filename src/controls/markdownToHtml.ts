/*
 * Registers a filter that converts Markdown to HTML and returns an empty string for anything but a
 * string, such as `undefined`.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { TavrinControlsShared } from '../shared/constants';

const { MARKDOWN, HTML } = TavrinControlsShared.textTypes;

module('kelbro.ui.controls').filter(
  'markdownToHtml',
  inject(
    ['TextfieldControlService'],
    ({ convertRichText }) =>
      (text: unknown) =>
        typeof text === 'string' ? convertRichText(text, MARKDOWN, HTML) : '',
  ),
);

import { makeNotebook } from '../../tests/fixtures/notebook';
import type { ViewBenchmark } from '../frame/types';

/** The size of a block including its children. */
const BRANCH_SIZE = 10;

export default {
  edition: {
    appType: 'quillory',
    async makeList(user, size) {
      const notebook = await makeNotebook(user);
      const lines = Array.from({ length: size }, (_, index) => `${index % BRANCH_SIZE ? '  ' : ''}Entry ${index + 1} with **some** markup`);
      return { ...notebook, path: await notebook.addPage('Catalogue', lines), fields: {} };
    },
  },
  prepare: (_user, { path }) => path,
  largeSize: 2000,
  scroller: '.tavrin-outline-view__scroll-container',
  item: '.tavrin-outline-view__row',
  rows: '.tavrin-outline__rows',
  endsWithLastEntry: true,
} satisfies ViewBenchmark;

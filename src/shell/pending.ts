import type { Pending } from '../framework/standIns';

/** What the shell promises and does not do yet. Whoever builds it deletes the line. */
export default {
  screenToCome: {
    meanwhile: 'Addresses whose screens are not built show a page that says so.',
    make: () => `<div class="tavrin-empty-page"><div class="tavrin-ui-content-placeholder">
      <p class="tavrin-ui-content-placeholder__text">Not built yet</p>
      <p class="tavrin-ui-content-placeholder__text">This page will come. Everything else works as before.</p>
    </div></div>`,
  },
} satisfies Pending;

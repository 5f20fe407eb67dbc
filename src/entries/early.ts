import type { EarlyServices } from '../framework/earlyServices';

export default {
  // its shortcut works from the first screen on
  GlobalAddEntryService: () => ({}),
} satisfies EarlyServices;

import type { Step } from '../database';
import { storeKeyHash } from './01-keyHash';
import { putKeyOfPausesFirst } from './02-pauses';
import { linkMovedEntries } from './03-movedEntries';
import { listChangesOfSteps } from './04-stepValues';
import { dropOpenedLinks } from './05-openedLinks';
import { emptyUnconfirmedMappings } from './06-fieldMappings';
import { dropFormulaRemainders } from './07-formulaRemainders';
import { nameLinkHolders } from './08-linkHolders';
import { endKeptAccesses } from './09-keptAccesses';
import { letRecurrencesWait } from './10-recurrences';
import { makeMissingInboxes } from './11-inboxes';
import { markExceptions } from './12-exceptions';
import { forgetDeletedMirrors } from './13-deletedMirrors';
import { dropOddValues } from './14-oddValues';
import { showCopiedPictures } from './15-shownFiles';
import { eraseDeletedHistory } from './16-deletedHistory';

/** Each runs once, in this order, and in a transaction of its own. A database stores how many it has taken. */
export const steps: readonly Step[] = [
  storeKeyHash,
  putKeyOfPausesFirst,
  linkMovedEntries,
  listChangesOfSteps,
  dropOpenedLinks,
  emptyUnconfirmedMappings,
  dropFormulaRemainders,
  nameLinkHolders,
  endKeptAccesses,
  letRecurrencesWait,
  makeMissingInboxes,
  markExceptions,
  forgetDeletedMirrors,
  dropOddValues,
  showCopiedPictures,
  eraseDeletedHistory,
];

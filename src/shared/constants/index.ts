/*
 * Merges the constants modules, the roles and the editions into one flat object, whose type is
 * derived from it. A new export of a merged module therefore appears in both without a change
 * here.
 */
import { apps } from '../editions';
import { permissions, roleScopes, roles } from '../roles';
import * as access from './access';
import * as activities from './activities';
import * as addons from './addons';
import * as aggregations from './aggregations';
import * as backgrounds from './backgrounds';
import * as dialogs from './dialogs';
import * as filters from './filters';
import * as formats from './formats';
import * as integrations from './integrations';
import * as languages from './languages';
import * as lists from './lists';
import * as publicPages from './publicPages';
import * as texts from './texts';
import * as views from './views';

/** All constants that the page, the data SDK and the server share. They are never changed. */
export const TavrinControlsShared = {
  roleScopes,
  permissions,
  roles,
  apps,
  ...views,
  ...filters,
  ...aggregations,
  ...formats,
  ...languages,
  ...texts,
  ...activities,
  ...dialogs,
  ...lists,
  ...access,
  ...addons,
  ...backgrounds,
  ...integrations,
  ...publicPages,
};

/**
 * Names must be unique across the merged modules: of two equal ones, the later spread replaces the
 * earlier.
 */
export type SharedConstants = typeof TavrinControlsShared;

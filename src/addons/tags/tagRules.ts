import { sample, sortBy } from 'lodash-es';
import { userAddons } from '../../shared/constants/addons';
import { categoryColors } from '../../shared/constants/lists';
import type { UserSettings, UserTag } from '../../shared/records';

export const sortTags = (tags: readonly UserTag[]) => sortBy(tags, 'sortOrder', 'id');

/** Returns whether the user works with several tags, and not only with the primary one. */
export const hasMultipleTags = (settings: UserSettings) => settings[userAddons.USER_TAGS.key]?.multiple === true;

export const pickTagColor = () => sample(categoryColors)!.colorHex;

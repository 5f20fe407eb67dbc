import { apps } from '../../src/shared/editions';
import type { Background, ResourceTag } from '../../src/shared/records';
import { may } from '../access/rights';
import { table } from '../db/database';
import { lists, users } from '../db/tables';
import { caller } from '../http/caller';
import { pushList, syncMe } from '../http/pushes';
import { backgroundPictures } from './backgroundPictures';
import { storeFile } from './files';

/** A background image. Those of users and lists name their owner. One without an owner belongs to the catalogue. */
export interface StoredBackground extends Background {
  userId: number | null;
  listId: number | null;
}

export const backgrounds = table<StoredBackground>('backgrounds', { columns: ['userId', 'listId', 'type'] });

export const toBackground = ({ userId, listId, ...background }: StoredBackground): Background => background;

export const catalogue = () => backgrounds.where({ userId: null, listId: null });

/** Images of lists are visible to people who can see the list, and those of users to everybody who is signed in. */
export function maySeeBackground({ userId, listId }: StoredBackground) {
  if (listId) return may(caller().holder, 'getList', 'list', listId);
  return !userId || caller().user !== null;
}

const deviceKeys = ['desktopBackground', 'tabletBackground', 'mobileBackground'] as const;

/** Deletes a background. Lists and users that show it get the default one. */
export function withdrawBackground({ id, listId, userId }: StoredBackground): void {
  backgrounds.remove(id);
  const isOfCatalogue = !listId && !userId;
  for (const list of isOfCatalogue ? lists.select('true') : lists.where({ id: listId ?? [] })) {
    if (list.backgroundId === id) pushList('update', lists.update(list.id, { backgroundId: null }));
  }
  for (const user of isOfCatalogue ? users.select('true') : users.where({ id: userId ?? [] })) {
    const showing = deviceKeys.filter((key) => user.settings[key]?.backgroundId === id);
    if (!showing.length && user.backgroundId !== id) continue;
    const settings = { ...user.settings };
    for (const key of showing) settings[key] = { ...settings[key], backgroundId: null };
    users.update(user.id, { settings, backgroundId: user.backgroundId === id ? null : user.backgroundId });
    syncMe(user.id);
  }
}

type DefaultOf = 'lightDefault' | 'darkDefault';

const tagsOf = (isDefault?: DefaultOf): ResourceTag[] =>
  Object.values(apps).flatMap(({ type, interfaces: { backgrounds: tags } }) => {
    const names = [tags.visible, ...(isDefault ? [tags[isDefault]] : [])];
    return names.map((tag) => ({ appType: type, tag }));
  });

type Seed = Pick<Background, 'type' | 'theme' | 'colorHex'> & {
  picture?: keyof typeof backgroundPictures;
  style?: Background['style'];
  isDefault?: DefaultOf;
};

const seeds: Seed[] = [
  { type: 'adminColor', theme: 'light', colorHex: '#f3f0eb', isDefault: 'lightDefault' },
  { type: 'adminColor', theme: 'light', colorHex: '#e4ebf3' },
  { type: 'adminColor', theme: 'dark', colorHex: '#131720', isDefault: 'darkDefault' },
  { type: 'adminColor', theme: 'dark', colorHex: '#14231f' },
  { type: 'adminImage', theme: 'lightTransparent', colorHex: '#e6edf4', picture: 'hills' },
  { type: 'adminTexture', theme: 'light', colorHex: '#f1ede5', picture: 'paper', style: 'tile' },
  { type: 'adminThemes', theme: 'tron', colorHex: '#050b14', picture: 'grid' },
  { type: 'adminThemes', theme: 'matrix', colorHex: '#020a04', picture: 'rain' },
  { type: 'adminThemes', theme: 'ironMan', colorHex: '#2a0608', picture: 'core' },
];

export function seedBackgrounds() {
  if (backgrounds.value<number>('count(*)', 'true')) return;
  for (const { picture, isDefault, style = 'cover', ...background } of seeds) {
    const bytes = picture && Buffer.from(backgroundPictures[picture]());
    const file = bytes && storeFile({ name: `${picture}.svg`, type: 'image/svg+xml', bytes }, { audience: 'everybody' });
    backgrounds.insert({
      ...background,
      style: file ? style : null,
      fileId: file?.shortId ?? null,
      previewFileShortId: null,
      resourceTags: tagsOf(isDefault),
      userId: null,
      listId: null,
    });
  }
}

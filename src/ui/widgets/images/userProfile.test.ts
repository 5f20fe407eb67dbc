/*
 * Tests how the user profile chooses between image and initials, how it fits the initials into the
 * picture, and which name, title and attributes it renders. The first two tests run through tables
 * of cases. Each case draws a page with a new injector, and the cleanup after it releases that
 * page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { draw, settle, testInjector } from '../../../framework/testing';
import '../../../binding/testing/all';
import './userProfile';

/**
 * Entries of provide are spread last, so they replace the defaults of the same name.
 */
function make(provide: object = {}) {
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.sdk', 'tavrin.apps', 'tavrin.synchronization', 'kelbro.authentication'],
    provide: {
      globals: { appType: 'fendra', isMobileApp: false },
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => name },
      tavrinIsOnMobile: false,
      ...provide,
    },
  });
  return injector;
}

let release = () => {};
afterEach(() => {
  release();
  vi.useRealTimers();
});

test.each<[initials: string, fontSize: string, lineHeight: string]>([
  ['AB', '8px', '8px'],
  ['A', '15px', '16px'],
  ['ABC', '5px', '6px'],
  ['', '8px', '8px'],
])('the initials %j fit into the picture', (initials, fontSize, lineHeight) => {
  // The outer div is needed because find searches the descendants of an element and not the
  // element itself.
  const page = draw(make(), '<div><tavrin-user-profile user="user"></tavrin-user-profile></div>', { user: { id: 3, initials } });
  release = page.release;
  const { style, textContent } = page.element.find('.tavrin-user-profile')[0];
  // Without initials, the widget shows '??', which gets the same 8px as the two letters of 'AB'.
  expect([textContent!.trim(), style.width, style.fontSize, style.lineHeight]).toEqual([initials || '??', '20px', fontSize, lineHeight]);
});

// the browser loads each image, and an error would show the initials
const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>#';

// The requested size is twice the displayed width: the default of 20 asks for 40, and 28 asks for
// 56. A width of 0 or a missing link leaves no image, and a link that is not a file path is used
// unchanged.
test.each<[user: object, attributes: string, source: string | undefined]>([
  [{ isImagePreferred: true }, '', `${picture}a1/convert?w=40&h=40`],
  [{ isImagePreferred: true }, 'image-width="28"', `${picture}a1/convert?w=56&h=56`],
  [{ isImagePreferred: true }, 'image-width="0"', undefined],
  [{ isImagePreferred: true }, 'force-initials', undefined],
  [{ isImagePreferred: false }, '', undefined],
  [{ isImagePreferred: false }, 'force-image', `${picture}a1/convert?w=40&h=40`],
  [{ isImagePreferred: true, imageLink: null }, 'force-image', undefined],
  [{ isImagePreferred: true, imageLink: picture }, '', picture],
])('the image of %j with %j', async (user, attributes, source) => {
  // The picture ends with #, so the id and the size land in the fragment, and the URL still loads
  // as an image.
  const fileUrl = ({ fileId }: any) => `${picture}${fileId}`;
  const page = draw(
    make({ TavrinUrlService: { fileUrl } }),
    `<div><tavrin-user-profile user="user" ${attributes}></tavrin-user-profile></div>`,
    {
      user: { id: 3, initials: 'AB', imageLink: '/api/v1/files/a1', ...user },
    },
  );
  release = page.release;
  await settle();
  page.digest();
  // For an empty set, attr returns undefined, which is what the cases without an image expect.
  expect(page.element.find('img').attr('src')).toBe(source);
  // if the image cannot be loaded, the initials are shown
  page.element.find('img').trigger('error');
  page.digest();
  expect(page.element.text().trim()).toBe('AB');
});

test('a profile contains the name and role of the user, and can be dragged', () => {
  const user = { id: 3, username: 'ada', displayname: 'Ada', fullname: 'Ada L.', initials: 'AL', roleId: 'listAdmin' };
  const page = draw(
    make({ $translate: { instant: (id: string) => id } }),
    `<div><tavrin-user-profile user="user" show-user-info show-username></tavrin-user-profile>
      <tavrin-user-profile user="user" hide-title drag-to-assign="false"></tavrin-user-profile></div>`,
    { user },
  );
  release = page.release;
  const pictures = page.element.find('.tavrin-user-profile').toArray();
  // The second profile shows the effect of its attributes: hide-title empties the title, and with
  // drag-to-assign set to false there is no user-id.
  expect(pictures.map((picture) => [picture.title, picture.getAttribute('user-id')])).toEqual([
    ['Ada (ada)', '3'],
    ['', null],
  ]);
  // The last AL comes from the second profile, which does not ask for user info and so shows its
  // initials alone.
  expect(page.element.text().replace(/\s+/g, ' ').trim()).toBe('AL Ada (ada) AL');
});

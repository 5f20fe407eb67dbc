import { optional, orNull, text } from '../http/parameters';

/** The changeable properties that determine how a list, workspace or organization looks, besides its name. */
export const appearance = {
  description: optional(orNull(text)),
  iconClassNames: optional(orNull(text)),
  iconColor: optional(orNull(text)),
  iconBackgroundColor: optional(orNull(text)),
};

/** The appearance of a new list, workspace or organization. */
export const plainAppearance = {
  description: null,
  iconClassNames: null,
  iconColor: null,
  iconBackgroundColor: null,
  imageId: null,
  coverImageId: null,
};

import { optional, orNull, text } from '../http/parameters';

/** By what people recognise a list, workspace or organization besides its name: what may be changed, */
export const appearance = {
  description: optional(orNull(text)),
  iconClassNames: optional(orNull(text)),
  iconColor: optional(orNull(text)),
  iconBackgroundColor: optional(orNull(text)),
};

/** and how a new one looks. */
export const plainAppearance = {
  description: null,
  iconClassNames: null,
  iconColor: null,
  iconBackgroundColor: null,
  imageId: null,
  coverImageId: null,
};

import type { User } from '../../shared/records';

/** Matches images on this server, which can be requested in any size. All others are used unchanged. */
const uploadedFile = /^(?:\/api\/v1\/files\/)?([\w-]+)$/;

type ImageUrl = (parameters: { fileId: string; width: number; height: number }) => string;

/** Returns the URL of a user's profile image for a display size in pixels. */
export function getUserPictureSource({ imageLink }: Partial<User>, size: number, imageUrl: ImageUrl): string | null {
  const pixels = Math.round(size * 2);
  if (pixels <= 0) return null;
  const fileId = uploadedFile.exec(imageLink!)?.[1];
  return fileId ? imageUrl({ fileId, width: pixels, height: pixels }) : imageLink!;
}

/** Returns one of eight colour classes. It is always the same for a user. */
export const getUserTintClass = (user?: Partial<User> | null): string => `tavrin-user-profile--${(Math.abs(user?.id ?? 0) % 8) + 1}`;

import type { TextType } from './codes';
import type { Json, Stamp } from './scalars';

export interface ReleaseNote {
  id: number;
  text: string;
  textType: TextType;
  /** The client stores it in the user's settings as releaseNotesWatermark. */
  watermark: Json;
  created_at: Stamp;
}

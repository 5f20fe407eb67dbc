/**
 * Picks the format for recordings and tells whether the browser offers access to a microphone.
 */
export interface AudioFormat {
  mimeType: string;
  extension: string;
}
/**
 * The order is the preference: the first supported format wins.
 */
const formats: AudioFormat[] = [
  { mimeType: 'audio/webm', extension: '.weba' },
  { mimeType: 'audio/ogg', extension: '.oga' },
  { mimeType: 'audio/mp4', extension: '.m4a' },
];
/** Returns the first format that this browser can record. */
export const findAudioFormat = () => formats.find(({ mimeType }) => globalThis.MediaRecorder?.isTypeSupported(mimeType));
/**
 * Browsers leave out mediaDevices on insecure pages. This does not ask for permission.
 */
export const canUseMicrophone = () => Boolean(navigator.mediaDevices?.getUserMedia);

// Writes the sounds to public/sounds. Needs `lame` for the .mp3 files.
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const rate = 22_050;
const folder = fileURLToPath(new URL('../public/sounds', import.meta.url));

/** Mixes notes that sound like a small marimba. Each is [frequency in Hertz, start in seconds, length, volume up to 1]. */
function play(...notes) {
  // The length comes from the note that ends last. In the task-complete sound the second note ends
  // at 0.09 + 0.32 = 0.41 seconds, which gives 9041 samples.
  const seconds = Math.max(...notes.map(([, start, length]) => start + length));
  const samples = new Float64Array(Math.ceil(seconds * rate));
  for (const [pitch, start, length, loudness] of notes) {
    for (let index = 0; index < length * rate; index++) {
      const time = index / rate;
      // The overtone at four times the pitch makes the struck sound. It fades to about 37% of its
      // strength in 0.05 seconds, so mainly the base tone rings on.
      const wave = Math.sin(2 * Math.PI * pitch * time) + 0.25 * Math.exp(-20 * time) * Math.sin(2 * Math.PI * 4 * pitch * time);
      // avoid clicks at the beginning and the end
      const envelope = Math.min(1, time / 0.004) * Math.exp((-5 * time) / length) * Math.min(1, (length - time) / 0.02);
      // Notes that overlap are added up, so a sum can leave the range from -1 to 1. toWav limits
      // it.
      samples[Math.floor(start * rate) + index] += loudness * wave * envelope;
    }
  }
  return samples;
}

/**
 * Builds an uncompressed mono WAV with 16 bits, so each sample takes two bytes in the sizes and
 * the byte rate.
 */
function toWav(samples) {
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + samples.length * 2, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(rate * 2, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.length * 2, 40);
  const body = Buffer.alloc(samples.length * 2);
  // Limit before scaling, because writeInt16LE throws above 32767. Full volume becomes 32000.
  for (const [index, sample] of samples.entries()) body.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 32_000), index * 2);
  return Buffer.concat([header, body]);
}

const sounds = {
  'task-complete.wav': play([784, 0, 0.25, 0.35], [1175, 0.09, 0.32, 0.4]),
  'new-message.mp3': play([880, 0, 0.3, 0.4], [659, 0.12, 0.4, 0.4]),
  'message-sent.mp3': play([988, 0, 0.16, 0.3]),
};

mkdirSync(folder, { recursive: true });
for (const [name, samples] of Object.entries(sounds)) {
  const file = join(folder, name);
  if (name.endsWith('.wav')) writeFileSync(file, toWav(samples));
  else {
    // The encoder reads from a file, so the WAV exists only until the MP3 is written.
    writeFileSync(`${file}.wav`, toWav(samples));
    execFileSync('lame', ['--quiet', '-b', '48', `${file}.wav`, file]);
    rmSync(`${file}.wav`);
  }
}

/** Makes the clips with a speech synthesizer: 16-bit mono WAV files of 24,000 samples a second. */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { type Clip, clipOf, greetingClip, type PersonaKey } from '../../src/messaging/voices/personas';

const SAMPLE_RATE = 24_000;
const HEADER = 44;

interface Voice {
  /** A language with one of the synthesizer's timbres. */
  voice: string;
  pitch: number;
  wordsPerMinute: number;
}

const VOICES: Record<PersonaKey, Voice> = {
  lumo: { voice: 'ko+f2', pitch: 48, wordsPerMinute: 150 },
  sefa: { voice: 'ko+Alicia', pitch: 40, wordsPerMinute: 140 },
  toren: { voice: 'ko+m3', pitch: 38, wordsPerMinute: 145 },
  vado: { voice: 'ko+f5', pitch: 82, wordsPerMinute: 170 },
  wisp: { voice: 'ko+f4', pitch: 66, wordsPerMinute: 155 },
};

interface Sound {
  rate: number;
  samples: Float32Array;
}

function speak(text: string, { voice, pitch, wordsPerMinute }: Voice): Sound {
  const options = ['-v', voice, '-p', String(pitch), '-s', String(wordsPerMinute), '--stdout'];
  const wav = execFileSync('espeak-ng', [...options, text], { maxBuffer: 2 ** 26 });
  const samples = new Float32Array((wav.length - HEADER) >> 1);
  for (let i = 0; i < samples.length; i++) samples[i] = wav.readInt16LE(HEADER + 2 * i) / 32_768;
  return { rate: wav.readUInt32LE(24), samples };
}

const TAPS = 16;

/** Band-limited interpolation with a Hann window. Only for a higher rate than the given one. */
function resample({ rate, samples }: Sound): Float32Array {
  const step = rate / SAMPLE_RATE;
  return Float32Array.from({ length: Math.floor(samples.length / step) }, (_, i) => {
    const at = i * step;
    let sum = 0;
    for (let j = Math.floor(at) - TAPS + 1; j <= Math.floor(at) + TAPS; j++) {
      const distance = at - j;
      const angle = Math.PI * distance;
      const sinc = distance === 0 ? 1 : Math.sin(angle) / angle;
      sum += (samples[j] ?? 0) * sinc * (0.5 + 0.5 * Math.cos(angle / TAPS));
    }
    return sum;
  });
}

const PEAK = 0.85;
const SILENCE = 0.004;
const MARGIN = SAMPLE_RATE * 0.05;

/** Without the silence around it, and as loud as the others. */
function finish(samples: Float32Array): Float32Array {
  const isHeard = (sample: number) => Math.abs(sample) > SILENCE;
  const from = Math.max(0, samples.findIndex(isHeard) - MARGIN);
  const heard = samples.slice(from, samples.findLastIndex(isHeard) + MARGIN);
  const loudest = heard.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  return heard.map((sample) => (sample * PEAK) / loudest);
}

function toWav(samples: Float32Array): Buffer {
  const wav = Buffer.alloc(HEADER + 2 * samples.length);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(SAMPLE_RATE, 24);
  wav.writeUInt32LE(2 * SAMPLE_RATE, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(2 * samples.length, 40);
  for (const [i, sample] of samples.entries()) wav.writeInt16LE(Math.round(sample * 32_767), HEADER + 2 * i);
  return wav;
}

export default function makeVoices(): void {
  const assets = path.resolve(import.meta.dirname, '../../assets');
  const record = ({ fileName, mention }: Clip, voice: Voice) =>
    fs.writeFileSync(path.join(assets, fileName), toWav(finish(resample(speak(mention, voice)))));
  for (const isBoss of [true, false]) {
    for (const [key, voice] of Object.entries(VOICES)) record(clipOf(key as PersonaKey, isBoss), voice);
    record(greetingClip(isBoss), VOICES.lumo);
  }
}

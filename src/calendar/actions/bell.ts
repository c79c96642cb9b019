/** The program's bell: three rising notes, synthesized at their first use. */
import { command } from '../../core/command';
import { windowState } from '../../shell/frame/window-controls';

const SAMPLE_RATE = 44_100;
const SAMPLE_COUNT = 34_398;
const VOLUME = 0.9;

const NOTES = [
  { hertz: 698.46, start: 0, length: 0.32, amplitude: 0.65 },
  { hertz: 880, start: 0.12, length: 0.34, amplitude: 0.7 },
  { hertz: 1174.66, start: 0.24, length: 0.5, amplitude: 0.75 },
];

function sampleAt(seconds: number): number {
  let sum = 0;
  for (const { hertz, start, length, amplitude } of NOTES) {
    const age = seconds - start;
    if (age < 0 || age > length) continue;
    const phase = 2 * Math.PI * hertz * age;
    const wave = 0.72 * Math.sin(phase) + 0.22 * Math.sin(2 * phase) + 0.06 * Math.sin(3 * phase);
    sum += wave * Math.min(1, age / 0.005) * Math.exp(-4.8 * age) * amplitude;
  }
  return Math.tanh(1.15 * sum);
}

function createBell() {
  const context = new AudioContext();
  const buffer = context.createBuffer(1, SAMPLE_COUNT, SAMPLE_RATE);
  buffer.copyToChannel(
    Float32Array.from({ length: SAMPLE_COUNT }, (_, i) => VOLUME * sampleAt(i / SAMPLE_RATE)),
    0,
  );
  return { context, buffer };
}

let bell: ReturnType<typeof createBell> | undefined;

/** Silent where the browser allows no sound yet or the PC has no output. */
const playSoftSecretaryBell = command('playSoftSecretaryBell', () => {
  bell ??= createBell();
  const { context, buffer } = bell;
  const asked = performance.now();
  const play = () => {
    // A browser holds `resume` back until the first click, when an old alert must no longer ring.
    if (performance.now() - asked > 1000) return;
    const source = new AudioBufferSourceNode(context, { buffer });
    source.connect(context.destination);
    source.start();
  };
  context.resume().then(play, (error) => console.warn('The bell could not be played:', error));
});

export const playAlertChime = command('playAlertChime', () => {
  if (windowState.sound) playSoftSecretaryBell();
});

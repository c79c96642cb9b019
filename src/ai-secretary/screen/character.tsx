/** The assistant's character: a small site worker with a helmet. Each mood is a face, and what the hands hold. */
import type { VNode } from 'preact';
import { renderToString } from 'preact-render-to-string';
import type { Mood } from '../types';

/**
 * Draws one SVG picture for each mood and turns them all into data addresses once, when the module
 * loads. `LOOKS` chooses eyes, a mouth and sometimes something extra, `Character` lays these over
 * the shared body, and `toAddress` renders the result to text. All parts use absolute positions in
 * the same 96 by 96 square, so moving the head or the helmet means moving the parts that sit on
 * it.
 */
const INK = '#27334d';
const SKIN = '#ffe0c2';
const AMBER = '#ffc02e';
const DARK_AMBER = '#f29d0c';
const BLUE = '#3f74ea';

// ---- the face

const Eye = ({ x, y = 58 }: { x: number; y?: number }) => (
  <>
    <ellipse cx={x} cy={y} rx="4" ry="5" fill={INK} />
    <circle cx={x + 1.4} cy={y - 2} r="1.5" fill="#fff" />
  </>
);
const Line = ({ d, width = 3 }: { d: string; width?: number }) => (
  <path d={d} fill="none" stroke={INK} stroke-width={width} stroke-linecap="round" />
);
/** An eye that laughs. */
const Arc = ({ x }: { x: number }) => <Line d={`M${x - 5} 60q5-7 10 0`} width={3.2} />;
/**
 * Both mouths are centred on x = 48, the middle of the picture: this one runs from 41 to 55, the
 * laughing one from 39.5 to 56.5.
 */
const smile = <Line d="M41 69q7 6.5 14 0" />;
const laugh = <path d="M39.5 67.5h17q-1.5 9.5-8.5 9.5t-8.5-9.5z" fill="#a63a3a" />;

// ---- what it holds

const Hand = ({ x, y }: { x: number; y: number }) => <circle cx={x} cy={y} r="6" fill={SKIN} />;
/**
 * A star of four points around its centre, each tip `size` away. With x 83, y 18 and size 9 the
 * tips are at (83, 9), (92, 18), (83, 27) and (74, 18). The size must be at least 1, because a
 * minus sign is written in front of `size - 1`.
 */
const Spark = ({ x, y, size }: { x: number; y: number; size: number }) => (
  <path
    d={`M${x} ${y - size}q1 ${size - 1} ${size} ${size}q-${size - 1} 1-${size} ${size}q-1-${size - 1}-${size}-${size}q${size - 1}-1 ${size}-${size}z`}
    fill={AMBER}
  />
);

/**
 * The hand comes last so that it lies over the left edge of the sheet and seems to grip it.
 */
const CALENDAR = (
  <>
    <rect x="56" y="66" width="32" height="28" rx="4" fill="#fff" />
    <path d="M56 74v-4a4 4 0 0 1 4-4h24a4 4 0 0 1 4 4v4z" fill="#e5484d" />
    <path d="M63 80h4m6 0h4m-14 7h4" stroke="#9aa7bd" stroke-width="4" />
    <path d="M73 87l3 3 6-7" fill="none" stroke="#12a36c" stroke-width="3.2" stroke-linecap="round" />
    <Hand x={57} y={86} />
  </>
);
const NOTE = (
  <>
    <path d="M57 66h30v20l-8 8H57z" fill="#ffe36b" />
    <path d="M87 86l-8 8v-8z" fill="#e8bd2f" />
    <path d="M62 74h20m-20 7h14" stroke="#a8842a" stroke-width="2.6" stroke-linecap="round" />
    <Hand x={57} y={87} />
  </>
);
/**
 * Sleeve, finger, then palm: the palm covers the ends where the other two meet.
 */
const POINTING = (
  <>
    <path d="M76 93l4-5" stroke={BLUE} stroke-width="12" stroke-linecap="round" />
    <path d="M81 64v14" stroke={SKIN} stroke-width="6" stroke-linecap="round" />
    <Hand x={80} y={80} />
  </>
);
const AT_CHIN = (
  <>
    <path d="M70 94l-9-9" stroke={BLUE} stroke-width="12" stroke-linecap="round" />
    <Hand x={59} y={81} />
  </>
);
/**
 * The strokes are only 0.1 long, and their round ends make them dots, at x 71, 76.5 and 82. The
 * middle one is the centre of the bubble.
 */
const THOUGHT = (
  <>
    <circle cx="80" cy="35" r="3" fill="#fff" />
    <rect x="64" y="9" width="25" height="19" rx="9.5" fill="#fff" />
    <path d="M71 18.5h.1m5.4 0h.1m5.4 0h.1" stroke={BLUE} stroke-width="3.6" stroke-linecap="round" />
  </>
);

interface Look {
  eyes: VNode;
  mouth: VNode;
  extra?: VNode;
}

const open = (
  <>
    <Eye x={37} />
    <Eye x={59} />
  </>
);

/**
 * Typed by `Mood`, so a new mood doesn't compile until it has a look here. When thinking, both
 * eyes sit 2 to the right and 2 higher than the open ones, which makes it glance upwards.
 */
const LOOKS: Record<Mood, Look> = {
  idle: { eyes: open, mouth: smile },
  wink: {
    eyes: (
      <>
        <Eye x={37} />
        <Arc x={59} />
      </>
    ),
    mouth: laugh,
  },
  hero: {
    eyes: (
      <>
        <Arc x={37} />
        <Arc x={59} />
      </>
    ),
    mouth: laugh,
    extra: (
      <>
        <Spark x={83} y={18} size={9} />
        <Spark x={12} y={24} size={6} />
        <Spark x={87} y={52} size={5} />
      </>
    ),
  },
  guide: { eyes: open, mouth: laugh, extra: POINTING },
  cal: { eyes: open, mouth: smile, extra: CALENDAR },
  memo: { eyes: open, mouth: smile, extra: NOTE },
  think: {
    eyes: (
      <>
        <Eye x={39} y={56} />
        <Eye x={61} y={56} />
      </>
    ),
    mouth: <Line d="M44 71h7" />,
    extra: (
      <>
        {AT_CHIN}
        {THOUGHT}
      </>
    ),
  },
};

/**
 * SVG paints in the order written. The ears come before the head, which hides their inner halves,
 * the helmet covers the top of the head, and `extra` comes last to lie over everything. The
 * `xmlns` is needed because the picture is loaded as a document of its own, not as part of a page.
 */
const Character = ({ eyes, mouth, extra }: Look) => (
  <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96" aria-hidden="true">
    <rect width="96" height="96" fill="#cfe0ff" />
    <path d="M12 96q2-19 24-20h24q22 1 24 20z" fill={BLUE} />
    <path d="M38 75h20l-10 12z" fill="#fff" />
    <circle cx="21.5" cy="57" r="5" fill="#f6cda8" />
    <circle cx="74.5" cy="57" r="5" fill="#f6cda8" />
    <rect x="21" y="29" width="54" height="52" rx="26" fill={SKIN} />
    <ellipse cx="30.5" cy="67" rx="4.5" ry="3" fill="#ff9b85" opacity="0.55" />
    <ellipse cx="65.5" cy="67" rx="4.5" ry="3" fill="#ff9b85" opacity="0.55" />
    {eyes}
    {mouth}
    <path d="M19 45q0-33 29-33t29 33z" fill={AMBER} />
    <path d="M42 13q0-5 6-5t6 5v27H42z" fill="#ffd874" />
    <rect x="13" y="41" width="70" height="8" rx="4" fill={DARK_AMBER} />
    {extra}
  </svg>
);

/**
 * The encoding matters for the colours: a bare `#` would start the fragment of the address and cut
 * the picture off there.
 */
const toAddress = (look: Look) =>
  `data:image/svg+xml,${encodeURIComponent(renderToString(<Character {...look} />))}`;

/** The moods as picture addresses, which also work in a pop-out. */
export const AI_SEC_AVATARS = Object.fromEntries(
  Object.entries(LOOKS).map(([mood, look]) => [mood, toAddress(look)]),
) as Record<Mood, string>;

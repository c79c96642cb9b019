/**
 * Writes src/ui/icons.json: the line icons that stand for the emoji at the beginning of a label. Each is the one
 * path of a 24 × 24 drawing. Run it after a change of the list: `node scripts/icons.mjs`.
 */
import fs from 'node:fs';
import path from 'node:path';

/**
 * Each value is the name of a module in lucide's icon folder; a name that isn't there makes the
 * import below fail. Several emoji may share a drawing. Two spellings that differ only in the
 * selector, as with the undo arrow, end up under one key, where the later entry wins.
 */
const ICONS = {
  '📋': 'clipboard-list',
  '💰': 'coins',
  '🏢': 'building',
  '🧾': 'receipt-text',
  '💬': 'message-circle',
  '🔒': 'lock',
  '📅': 'calendar-days',
  '🗑️': 'trash',
  '🏛️': 'landmark',
  '📌': 'pin',
  '🖼️': 'image',
  '📸': 'camera',
  '📷': 'camera',
  '⚡': 'zap',
  '🌐': 'globe',
  '🔍': 'search',
  '🔎': 'search',
  '📊': 'chart-column',
  '📦': 'package',
  '📂': 'folder-open',
  '📁': 'folder',
  '🗂️': 'folders',
  '🖨️': 'printer',
  '💡': 'lightbulb',
  '⏳': 'hourglass',
  '🎨': 'palette',
  '📐': 'ruler',
  '📏': 'ruler-dimension-line',
  '💾': 'save',
  '💳': 'credit-card',
  '✨': 'sparkles',
  '📥': 'download',
  '⬇️': 'download',
  '📤': 'upload',
  '💸': 'hand-coins',
  '💵': 'banknote',
  '👤': 'user',
  '👥': 'users',
  '🔑': 'key-round',
  '🔐': 'shield-check',
  '🔓': 'lock-open',
  '➕': 'plus',
  '➖': 'minus',
  '🔄': 'refresh-cw',
  '🔁': 'repeat',
  '♻️': 'rotate-ccw',
  '📄': 'file-text',
  '📑': 'files',
  '📞': 'phone',
  '📲': 'smartphone',
  '📱': 'smartphone',
  '👑': 'crown',
  '↩️': 'undo-2',
  '↩': 'undo-2',
  '⏪': 'rotate-ccw-clock',
  '❌': 'x',
  '🗓️': 'calendar-range',
  '📆': 'calendar-check',
  '🏦': 'landmark',
  '📒': 'notebook-text',
  '📘': 'book-open-text',
  '📖': 'book-open-text',
  '📚': 'library',
  '✏️': 'pencil',
  '✍️': 'pen-line',
  '📝': 'square-pen',
  '📍': 'map-pin',
  '🗺️': 'map',
  '☁️': 'cloud',
  '⏰': 'alarm-clock',
  '⏱️': 'timer',
  '🧠': 'brain',
  '✉️': 'mail',
  '📧': 'mail',
  '📨': 'mail-send',
  '💌': 'mail-check',
  '📮': 'mailbox',
  '🚀': 'rocket',
  '🤖': 'bot',
  '🔢': 'hash',
  '🚗': 'car',
  '🚕': 'car',
  '🚔': 'car',
  '🚛': 'truck',
  '🎯': 'target',
  '🏷️': 'tag',
  '🎉': 'party-popper',
  '☀️': 'sun',
  '⚙️': 'settings',
  '🔧': 'wrench',
  '🛠️': 'tool-case',
  '🔨': 'hammer',
  '🔗': 'link',
  '👷': 'hard-hat',
  '☑️': 'list-checks',
  '✔': 'check',
  '📎': 'paperclip',
  '🏗️': 'construction',
  '🔔': 'bell',
  '🔕': 'bell-off',
  '🪟': 'picture-in-picture-2',
  '🧹': 'brush-cleaning',
  '🛣️': 'route',
  '💎': 'gem',
  '🤝': 'handshake',
  '🚫': 'ban',
  '👁️': 'eye',
  '👀': 'eye',
  '🙈': 'eye-off',
  '🏥': 'hospital',
  '💝': 'gift',
  '📢': 'megaphone',
  '🛡️': 'shield',
  '💻': 'laptop',
  '🖥️': 'monitor',
  '🏠': 'house',
  '🔊': 'volume-2',
  '🔇': 'volume-x',
  '🎙️': 'mic',
  '🎤': 'mic',
  '🌅': 'sunrise',
  '🧮': 'calculator',
  '📡': 'satellite-dish',
  '🔤': 'case-sensitive',
  '💼': 'briefcase-business',
  '📈': 'chart-line',
  '📉': 'trending-down',
  '🧪': 'test-tube',
  '🧩': 'puzzle',
  '🪧': 'signpost',
  '🌙': 'moon',
  '⏹️': 'square',
  '⏸️': 'pause',
  '🏭': 'factory',
  '🗜️': 'file-archive',
  '🛒': 'shopping-cart',
  '🛍️': 'shopping-bag',
  '💇': 'scissors',
  '⌨️': 'keyboard',
  '❓': 'circle-question-mark',
  '🚩': 'flag',
  '🎛️': 'sliders-horizontal',
  '🃏': 'layout-grid',
  '◀': 'chevron-left',
  '▶': 'chevron-right',
  '▲': 'chevron-up',
  '▼': 'chevron-down',
  '▾': 'chevron-down',
  '✕': 'x',
  '⤢': 'maximize-2',
  '⤡': 'minimize-2',
  '🗗': 'minimize-2',
  '☆': 'star',
  '☐': 'square',
  '↺': 'rotate-ccw',
  '↻': 'rotate-cw',
  '⇄': 'arrow-left-right',
  '✅': 'circle-check',
  '✂️': 'crop',
  '✋': 'hand',
  '🖐️': 'hand',
  '💊': 'pill',
  '🕵️': 'file-clock',
  '🎏': 'flag-triangle-right',
  '🌓': 'contrast',
  '🔥': 'flame',
  '⏫': 'chevrons-up',
  '⏬': 'chevrons-down',
  '🔼': 'chevron-up',
  '🔽': 'chevron-down',
  '🌿': 'leaf',
  '🎁': 'gift',
  '🆕': 'badge-plus',
  '📜': 'scroll-text',
  '👆': 'pointer',
  '👇': 'pointer',
  '❤️': 'heart',
  '🏪': 'store',
  '⚠️': 'triangle-exclamation-point',
  '🚨': 'siren',
};

const root = path.resolve(import.meta.dirname, '..');
const folder = path.join(root, 'node_modules/lucide/dist/esm/icons');

/**
 * Two half arcs, because an arc that ends where it begins draws nothing. A circle at 12, 12 with
 * radius 10 becomes `M2 12a10 10 0 1 0 20 0a10 10 0 1 0 -20 0`.
 */
const circle = (cx, cy, rx, ry) =>
  `M${cx - rx} ${cy}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0`;
/**
 * Number pairs that follow the first one after `M` are lines by the rules of SVG paths, so `3 6,9
 * 12` becomes `M3 6 9 12` and needs no `L`.
 */
const line = (points) =>
  `M${points
    .trim()
    .split(/[\s,]+/)
    .join(' ')}`;

/**
 * Either radius stands in for the other when only one is given. If both are given, `rx` rounds
 * both directions, and with neither the corners are square.
 */
function rectangle({ x = 0, y = 0, width, height, rx, ry = rx ?? 0 }) {
  const r = rx ?? ry;
  const corner = (dx, dy) => (r ? `a${r} ${r} 0 0 1 ${dx} ${dy}` : '');
  // Runs clockwise from the end of the top left corner, each side shortened by both its corners.
  // With x and y 3, width and height 18 and radius 2 it starts `M5 3h14a2 2 0 0 1 2 2v14`.
  return `M${x + r} ${y}h${width - 2 * r}${corner(r, r)}v${height - 2 * r}${corner(-r, r)}h${2 * r - width}${corner(-r, -r)}v${2 * r - height}${corner(r, -r)}z`;
}

/**
 * Turns one shape, a pair of tag and attributes, into path text. Numeric attributes are converted
 * first, because `x + r` on the text "3" and the number 2 would give "32". A `points` list holds
 * more than one number and stays text.
 */
function pathOf([tag, attributes]) {
  const a = Object.fromEntries(
    Object.entries(attributes).map(([name, value]) => [
      name,
      /^[\d.-]+$/.test(value) ? Number(value) : value,
    ]),
  );
  // A relative beginning counts from the end of the shape before it.
  if (tag === 'path') return a.d.replace(/^m/, 'M0 0m');
  if (tag === 'rect') return rectangle(a);
  if (tag === 'circle') return circle(a.cx, a.cy, a.r, a.r);
  if (tag === 'ellipse') return circle(a.cx, a.cy, a.rx, a.ry);
  if (tag === 'line') return `M${a.x1} ${a.y1}L${a.x2} ${a.y2}`;
  if (tag === 'polyline') return line(a.points);
  if (tag === 'polygon') return `${line(a.points)}z`;
  // An unknown shape stops the run, so that no icon is written with a part left out.
  throw new Error(`An icon with a <${tag}>`);
}

/**
 * Keyed by the emoji without its selector, so a lookup has to strip that from its own text too.
 * The shapes of an icon can simply be joined, as each begins with an absolute `M`.
 */
const icons = {};
for (const [emoji, name] of Object.entries(ICONS)) {
  const { default: shapes } = await import(path.join(folder, `${name}.mjs`));
  // Some devices and texts leave out the selector of the coloured form.
  icons[emoji.replace('\uFE0F', '')] = shapes.map(pathOf).join('');
}
// Written once, after every icon has been converted; an earlier failure leaves the former list in
// place.
fs.writeFileSync(path.join(root, 'src/ui/icons.json'), `${JSON.stringify(icons, null, 2)}\n`);

/**
 * Makes a photographed page as plain as a scan: evenly lit, level, and without the rules of its tables, which a
 * text engine takes for letters. Plain arithmetic on pixels, for a worker.
 */

/** One byte for each pixel, 0 is black. */
export interface GreyImage {
  width: number;
  height: number;
  data: Uint8Array;
}

export interface RgbaImage {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

const PAPER = 248;
/** Only what was painted over is white. */
const LIGHTEST = 254;
/** What is darker is printed, on paper that is lit evenly. */
const INK = 200;
/** The edge of a letter, half of it paper. */
const DARK = 165;
/** Of this size are the tiles whose brightest parts tell how well the paper is lit there. */
const TILE = 32;

/** Dark strokes get darker and paper lighter. */
export const contrastOf = (grey: number): number =>
  Math.round(
    grey < DARK ? Math.max(0, (grey - DARK) * 1.35 + 145) : Math.min(255, 235 + (grey - DARK) * 0.25),
  );

/** Between two tiles of one sheet, the light changes less than that. */
const SAME_SHEET = 0.85;
/** Of the pixels of a printed page, or of a messenger's between its messages, at least so many are ink. */
const LEAST_PRINT = 0.002;

/**
 * Beside the page lies the desk. It isn't paper that is badly lit, so its tiles get the light of the page next to them,
 * and it stays dark. It reaches the picture's edge, and nothing is printed on it.
 */
function withoutDesk(light: Float32Array, ink: Float32Array, columns: number): Float32Array {
  const besideOf = (at: number) =>
    [
      at % columns ? at - 1 : -1,
      (at + 1) % columns ? at + 1 : -1,
      at - columns,
      at + columns < light.length ? at + columns : -1,
    ].filter((tile) => tile >= 0);
  const isKnown = new Uint8Array(light.length);
  const isDesk = new Uint8Array(light.length);
  for (let start = 0; start < light.length; start++) {
    if (isKnown[start]) continue;
    const sheet = [start];
    isKnown[start] = 1;
    for (const tile of sheet) {
      for (const next of besideOf(tile)) {
        const [dark, bright] = [light[tile]!, light[next]!].sort((a, b) => a - b) as [number, number];
        if (isKnown[next] || dark < SAME_SHEET * bright) continue;
        isKnown[next] = 1;
        sheet.push(next);
      }
    }
    const isAtEdge = sheet.some((tile) => besideOf(tile).length < 4);
    const print = sheet.reduce((sum, tile) => sum + ink[tile]!, 0) / sheet.length;
    if (isAtEdge && print < LEAST_PRINT) for (const tile of sheet) isDesk[tile] = 1;
  }
  const page = light.slice();
  const lit = [...page.keys()].filter((tile) => !isDesk[tile]);
  for (const tile of lit) {
    for (const next of besideOf(tile)) {
      if (!isDesk[next]) continue;
      isDesk[next] = 0;
      page[next] = page[tile]!;
      lit.push(next);
    }
  }
  return page;
}

/** How bright the paper is in each tile. Only one pixel in ten of a tile is brighter. */
function lightOf({ width, height, data }: RgbaImage) {
  const columns = Math.ceil(width / TILE);
  const rows = Math.ceil(height / TILE);
  const light = new Float32Array(columns * rows);
  const ink = new Float32Array(columns * rows);
  const counts = new Uint16Array(256);
  for (let tile = 0; tile < light.length; tile++) {
    counts.fill(0);
    let left = 0;
    const top = Math.floor(tile / columns) * TILE;
    const start = (tile % columns) * TILE;
    for (let y = top; y < Math.min(height, top + TILE); y += 2) {
      for (let x = start; x < Math.min(width, start + TILE); x += 2) {
        const at = 4 * (y * width + x);
        counts[(data[at]! * 77 + data[at + 1]! * 150 + data[at + 2]! * 29) >> 8]!++;
        left++;
      }
    }
    const pixels = left;
    left *= 0.1;
    let value = 255;
    while (value > 0 && left > counts[value]!) left -= counts[value--]!;
    light[tile] = value;
    ink[tile] = counts.subarray(0, Math.round(0.6 * value)).reduce((sum, count) => sum + count, 0) / pixels;
  }
  return { columns, rows, light: smooth(withoutDesk(light, ink, columns), columns, rows) };
}

/** The tile itself and those up to `far` beside it. */
const tilesAround = (columns: number, rows: number) => (at: number, far: number) => {
  const [x, y] = [at % columns, Math.floor(at / columns)];
  const tiles: number[] = [];
  for (let row = Math.max(0, y - far); row <= Math.min(rows - 1, y + far); row++)
    for (let column = Math.max(0, x - far); column <= Math.min(columns - 1, x + far); column++)
      tiles.push(row * columns + column);
  return tiles;
};

/** The mean of each value and its neighbours. */
function smooth(values: Float32Array, columns: number, rows: number): Float32Array {
  const around = tilesAround(columns, rows);
  return values.map((_, at) => {
    const tiles = around(at, 1);
    return tiles.reduce((sum, tile) => sum + values[tile]!, 0) / tiles.length;
  });
}

/** The page in grey, as if it were lit evenly. */
function evenOutLight(image: RgbaImage): GreyImage {
  const { width, height, data } = image;
  const { columns, rows, light } = lightOf(image);
  const grey = new Uint8Array(width * height);
  const place = (pixel: number, last: number) => Math.min(last, Math.max(0, (pixel + 0.5) / TILE - 0.5));
  for (let y = 0; y < height; y++) {
    const row = place(y, rows - 1);
    const upper = Math.floor(row) * columns;
    const lower = Math.min(rows - 1, Math.floor(row) + 1) * columns;
    const down = row % 1;
    for (let x = 0; x < width; x++) {
      const column = place(x, columns - 1);
      const left = Math.floor(column);
      const right = Math.min(columns - 1, left + 1);
      const across = column % 1;
      const paper =
        (light[upper + left]! * (1 - across) + light[upper + right]! * across) * (1 - down) +
        (light[lower + left]! * (1 - across) + light[lower + right]! * across) * down;
      const gain = PAPER / Math.max(40, paper);
      const at = 4 * (y * width + x);
      const [red, green, blue] = [data[at]! * gain, data[at + 1]! * gain, data[at + 2]! * gain];
      grey[y * width + x] = Math.min(
        LIGHTEST,
        0.299 * Math.min(255, red) + 0.587 * Math.min(255, green) + 0.114 * Math.min(255, blue),
      );
    }
  }
  return { width, height, data: grey };
}

const SOLID = 12;
/** A crease is thinner, and so are most strokes. */
const LEAST_THICK = 9;

/** Where ink is that thick, both across and down. */
function findThick({ width, height, data }: GreyImage): Uint8Array {
  const ways = new Uint8Array(data.length);
  const mark = (lines: number, length: number, next: number, step: number, way: number) => {
    for (let line = 0; line < lines; line++) {
      let start = 0;
      for (let at = 0; at <= length; at++) {
        if (at < length && data[line * next + at * step]! < INK) continue;
        if (at - start >= LEAST_THICK)
          for (let inside = start; inside < at; inside++) ways[line * next + inside * step]! |= way;
        start = at + 1;
      }
    }
  };
  mark(height, width, width, 1, 1);
  mark(width, height, 1, width, 2);
  return ways.map((way) => (way === 3 ? 1 : 0));
}

/**
 * Paints over the desk that is seen beside the page, which the engine takes for a picture and skips with all that is in
 * it. No heading is dark that far down, or reaches the picture's edge. A crease that leads from the desk across a line of
 * text isn't followed.
 */
function eraseSurroundings(page: GreyImage): void {
  const { width, height, data } = page;
  const isThick = findThick(page);
  const isKnown = new Uint8Array(data.length);
  // A short receipt is photographed upright all the same.
  const leastHeight = Math.min(height / 2, width / 7);
  const isSolidAt = (left: number, top: number) => {
    for (let y = top; y < top + SOLID; y++) {
      for (let x = left; x < left + SOLID; x++) if (data[y * width + x]! >= INK) return false;
    }
    return true;
  };
  const besideOf = (at: number) => {
    const x = at % width;
    return [x > 0 ? at - 1 : at, x < width - 1 ? at + 1 : at, at - width, at + width];
  };
  for (let top = 0; top + SOLID <= height; top += SOLID) {
    for (let left = 0; left + SOLID <= width; left += SOLID) {
      const start = top * width + left;
      if (isKnown[start] || !isSolidAt(left, top)) continue;
      const area = [start];
      const solidRows = new Set<number>();
      isKnown[start] = 1;
      for (let next = 0; next < area.length; next++) {
        const at = area[next]!;
        const [x, y] = [at % width, Math.floor(at / width)];
        if (
          x % SOLID === 0 &&
          y % SOLID === 0 &&
          x + SOLID <= width &&
          y + SOLID <= height &&
          isSolidAt(x, y)
        )
          solidRows.add(y);
        for (const pixel of besideOf(at)) {
          if (isKnown[pixel] !== 0 || !isThick[pixel]) continue;
          isKnown[pixel] = 1;
          area.push(pixel);
        }
      }
      const reachesEdge = area.some((at) => at < width || at >= data.length - width || (at + 1) % width < 2);
      if (!reachesEdge && solidRows.size * SOLID < leastHeight) continue;
      // With its soft edge.
      let edge = area;
      for (let step = 0; step < SOLID; step++) {
        const next: number[] = [];
        for (const at of edge) data[at] = 255;
        for (const at of edge) for (const pixel of besideOf(at)) if (data[pixel]! < INK) next.push(pixel);
        edge = next;
      }
    }
  }
}

/**
 * By how many degrees the lines of text fall to the right. Seen along the right angle the upper edges of the
 * letters fall into few rows, so the counts by row differ most.
 */
export function findTilt({ width, height, data }: GreyImage): number {
  const STEP = 4;
  const edges: number[] = [];
  for (let y = STEP; y < height; y += STEP) {
    for (let x = 0; x < width; x += STEP) {
      if (data[(y - STEP) * width + x]! - data[y * width + x]! > 50) edges.push(x / STEP, y / STEP);
    }
  }
  const counts = new Uint32Array(Math.ceil((2 * height + width) / STEP));
  const differenceAt = (degrees: number) => {
    const slope = Math.tan((degrees * Math.PI) / 180);
    const middle = width / STEP / 2;
    counts.fill(0);
    for (let at = 0; at < edges.length; at += 2) {
      const row = Math.round(edges[at + 1]! - edges[at]! * slope + middle);
      if (row >= 0 && row < counts.length) counts[row]!++;
    }
    return counts.reduce((sum, count) => sum + count * count, 0);
  };
  const bestOf = (from: number, to: number, step: number) => {
    let best = { degrees: 0, difference: differenceAt(0) };
    for (let degrees = from; degrees <= to; degrees += step) {
      const difference = differenceAt(degrees);
      if (difference > best.difference) best = { degrees, difference };
    }
    return best.degrees;
  };
  const near = bestOf(-6, 6, 0.5);
  return bestOf(near - 0.4, near + 0.4, 0.1);
}

/** The image turned about its middle, on white. */
export function rotate({ width, height, data }: GreyImage, degrees: number): GreyImage {
  const turned = new Uint8Array(width * height).fill(255);
  const cos = Math.cos((degrees * Math.PI) / 180);
  const sin = Math.sin((degrees * Math.PI) / 180);
  const [middleX, middleY] = [width / 2, height / 2];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const fromX = (x - middleX) * cos + (y - middleY) * sin + middleX;
      const fromY = (y - middleY) * cos - (x - middleX) * sin + middleY;
      const left = Math.floor(fromX);
      const top = Math.floor(fromY);
      if (left < 0 || top < 0 || left >= width - 1 || top >= height - 1) continue;
      const across = fromX - left;
      const down = fromY - top;
      const at = top * width + left;
      turned[y * width + x] =
        (data[at]! * (1 - across) + data[at + 1]! * across) * (1 - down) +
        (data[at + width]! * (1 - across) + data[at + width + 1]! * across) * down;
    }
  }
  return { width, height, data: turned };
}

/** A rule is longer than the largest letter is high, and thin. */
const LEAST_RULE = 110;
const THICKEST_RULE = 7;
/** No letter that touches two rules is that high. */
const LEAST_BORDER = 25;
/** A blurred rule may be interrupted by so many pixels. */
const GAP = 2;
/** Between the dashes of a line across a receipt. */
const DASH_GAP = 20;

/** Paints over the straight lines of tables and frames, both ways, and leaves the letters that touch them. */
export function eraseRules({ width, height, data }: GreyImage): void {
  const isInk = data.map((value) => (value < INK ? 1 : 0));
  const isRule = new Uint8Array(data.length);

  const thicknessAt = (at: number, across: number) => {
    let thickness = 0;
    for (let side = at; side >= 0 && isInk[side] && thickness <= THICKEST_RULE; side -= across) thickness++;
    for (let side = at + across; isInk[side] && thickness <= THICKEST_RULE; side += across) thickness++;
    return thickness;
  };
  /** A border of a single row's cell is short, and ends at the rules above and below. */
  const isBetweenRules = (first: number, last: number, along: number) =>
    [first, last].every((end) => [-2, -1, 0, 1, 2].some((step) => isRule[end + step * along]));
  const markLines = (lines: number, length: number, across: number, along: number) => {
    for (let line = 1; line < lines - 1; line++) {
      let start = -1;
      let missing = 0;
      for (let step = 0; step <= length; step++) {
        const at = line * across + step * along;
        // A rule that isn't quite level moves on to the neighbouring row.
        if (step < length && (isInk[at] || isInk[at - across] || isInk[at + across])) {
          if (start < 0) start = step;
          missing = 0;
        } else if (start >= 0 && (++missing > GAP || step === length)) {
          const end = step - missing + 1;
          const [first, last] = [line * across + start * along, line * across + (end - 1) * along];
          const isLong =
            end - start >= LEAST_RULE || (end - start >= LEAST_BORDER && isBetweenRules(first, last, along));
          for (let place = first; isLong && place <= last; place += along) {
            if (thicknessAt(place, across) <= THICKEST_RULE) isRule[place] = 1;
          }
          start = -1;
          missing = 0;
        }
      }
    }
  };
  /** In a row of text, some letter's stroke goes down before a dashed line would be that long. */
  const markDashes = () => {
    for (let row = 1; row < height - 1; row++) {
      let start = -1;
      let last = -1;
      for (let x = 0; x <= width; x++) {
        const at = row * width + x;
        const stroke = x < width ? [at, at - width, at + width].find((pixel) => isInk[pixel]) : undefined;
        const isThick = stroke !== undefined && thicknessAt(stroke, width) > THICKEST_RULE;
        if (stroke !== undefined && !isThick) {
          if (start < 0) start = x;
          last = x;
        } else if (start >= 0 && (isThick || x === width || x - last > DASH_GAP)) {
          if (last - start >= 2 * LEAST_RULE) isRule.fill(1, row * width + start, row * width + last + 1);
          start = -1;
        }
      }
    }
  };
  markLines(height, width, width, 1);
  markDashes();
  markLines(width, height, 1, width);

  for (let at = width; at < data.length - width; at++) {
    if (!isRule[at]) continue;
    data[at] = 255;
    // The soft edges of the line.
    for (const beside of [at - 1, at + 1, at - width, at + width]) if (data[beside]! > 60) data[beside] = 255;
  }
}

/** Clockwise. */
export function turnQuarter({ width, height, data }: GreyImage): GreyImage {
  const turned = new Uint8Array(data.length);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) turned[x * height + height - 1 - y] = data[y * width + x]!;
  }
  return { width: height, height: width, data: turned };
}

/** How far it mostly is from one stroke to the next, along the rows or along the columns. */
function usualGap({ width, height, data }: GreyImage, alongRows: boolean): number {
  const [lines, length, next, step] = alongRows ? [height, width, width, 1] : [width, height, 1, width];
  const counts = new Uint32Array(length + 1);
  let total = 0;
  for (let line = 0; line < lines; line += 3) {
    let last = -1;
    for (let at = 0; at < length; at++) {
      if (data[line * next + at * step]! >= 140) continue;
      if (last >= 0 && at - last > 1) {
        counts[at - last]!++;
        total++;
      }
      last = at;
    }
  }
  // Most gaps are inside letters, whichever way they are crossed.
  let left = 0.7 * total;
  return counts.findIndex((count) => {
    left -= count;
    return left < 0;
  });
}

/** The next letter is nearer than the next line. Margins and empty columns say nothing. */
const liesOnItsSide = (page: GreyImage) => usualGap(page, true) > usualGap(page, false);

/** As dark as print that hasn't faded. */
const FRESH = 60;
/** What is lighter shines through from the other side. */
const PALEST = 212;
/** On a page that has faded. Elsewhere this grey is read as it is. */
const PALE = 130;

/** A pale logo or seal isn't meant to be read, but a good part of the page is. */
const LEAST_FADED = 0.08;

/** The print of a till's receipt fades, and mostly on one side first. Where all ink is pale, it is made darker. */
function refreshPrint({ width, height, data }: GreyImage): void {
  const columns = Math.ceil(width / TILE);
  const rows = Math.ceil(height / TILE);
  const darkest = new Float32Array(columns * rows);
  const isErased = new Uint8Array(columns * rows);
  const counts = new Uint16Array(256);
  for (let tile = 0; tile < darkest.length; tile++) {
    counts.fill(0);
    const [left, top] = [(tile % columns) * TILE, Math.floor(tile / columns) * TILE];
    for (let y = top; y < Math.min(height, top + TILE); y++)
      for (let x = left; x < Math.min(width, left + TILE); x++) counts[data[y * width + x]!]!++;
    isErased[tile] = counts[255]! > TILE * TILE * 0.4 ? 1 : 0;
    let rest = 0.02 * TILE * TILE;
    darkest[tile] = counts.findIndex((count) => {
      rest -= count;
      return rest < 0;
    });
  }
  const around = tilesAround(columns, rows);
  // Beside the desk that was painted over lies its pale edge, and behind that may be more of it.
  const isDesk = isErased.map((_, at) => (around(at, 2).some((tile) => isErased[tile]) ? 1 : 0));
  const isAtEdge = (at: number) => around(at, 1).length < 9;
  const outside = isDesk.includes(1) ? [...isDesk.keys()].filter((at) => !isDesk[at] && isAtEdge(at)) : [];
  for (const at of outside) isDesk[at] = 1;
  for (const at of outside) {
    for (const tile of around(at, 1)) {
      if (isDesk[tile]) continue;
      isDesk[tile] = 1;
      outside.push(tile);
    }
  }
  const inkAround = darkest.map((_, at) =>
    isDesk[at] ? 0 : Math.min(...around(at, 1).map((tile) => (isDesk[tile] ? 255 : darkest[tile]!))),
  );
  const printed = inkAround.filter((ink) => ink > 0 && ink < PALEST);
  if (printed.filter((ink) => ink > DARK).length < LEAST_FADED * printed.length) return;
  const gain = smooth(
    inkAround.map((ink) => (ink > PALE && ink < PALEST ? (PAPER - FRESH) / (PAPER - ink) : 1)),
    columns,
    rows,
  );
  for (let at = 0; at < data.length; at++) {
    const tile = Math.floor(at / width / TILE) * columns + Math.floor((at % width) / TILE);
    data[at] = Math.min(255, Math.max(0, PAPER - (PAPER - data[at]!) * gain[tile]!));
  }
}

function levelAndErase(page: GreyImage): GreyImage {
  const tilt = findTilt(page);
  // A copy in any case: the page may be needed again.
  const level = Math.abs(tilt) > 0.15 ? rotate(page, -tilt) : { ...page, data: page.data.slice() };
  eraseRules(level);
  refreshPrint(level);
  // Not before: the stronger contrast breaks a thin rule that isn't level into dashes.
  return { ...level, data: level.data.map(contrastOf) };
}

export interface CleanPage extends GreyImage {
  /** How the picture was turned clockwise for it. The page may still stand on its head. */
  turn: 0 | 90;
}

export function cleanPage(image: RgbaImage): CleanPage {
  const page = evenOutLight(image);
  eraseSurroundings(page);
  const clean = levelAndErase(page);
  return liesOnItsSide(clean) ? { ...levelAndErase(turnQuarter(page)), turn: 90 } : { ...clean, turn: 0 };
}

/** Dragging a corner of a shape on a large photo, and what the undo steps hold in memory. */
import type { Page } from 'playwright-core';
import { launchPage } from '../../test/browser';
import { inBrowser } from './shared/page';

/**
 * The signs stand in rows of ten, 390 apart across and 580 down, so fifty fill five rows and end
 * at y = 2780, above the reference at 2900. A sixth row would run off the photo. The import below
 * waits for the text 50개, which has to change together with this number.
 */
const SHAPES = 50;
/**
 * The pointer goes one pixel to the right with each move and between 0 and 6 down, so no two moves
 * in a row have the same position.
 */
const MOVES = 40;

/** A photo of 12 megapixels with fifty signs on it, as a project. */
const MAKE_PROJECT = `(() => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 });
  const context = canvas.getContext('2d');
  for (let i = 0; i < 4000; i++) {
    context.fillStyle = 'hsl(' + (i * 47) % 360 + ' 40% 60%)';
    context.fillRect((i * 613) % 4000, (i * 389) % 3000, 90, 60);
  }
  const shapes = Array.from({ length: ${SHAPES} }, (_, i) => {
    const [x, y] = [(i % 10) * 390 + 60, Math.floor(i / 10) * 580 + 60];
    const pts = [{ x, y }, { x: x + 300, y }, { x: x + 300, y: y + 400 }, { x, y: y + 400 }];
    return { type: 'rect', name: '간판 ' + i, pts };
  });
  const refPts = [{ x: 100, y: 2900 }, { x: 1100, y: 2900 }];
  return JSON.stringify({ imageDataUrl: canvas.toDataURL('image/jpeg', 0.9), refPts, shapes });
})()`;

/** On the photo: a corner of the first sign, and an end of the reference, which changes every size. */
const HANDLES = {
  'a corner of a sign': [60, 60],
  'the reference': [100, 2900],
} as const;

/**
 * The same move of the pointer over the editor, and over a canvas that does nothing but draw the photo again.
 * Each ends with reading a pixel back, because the browser may put off what is drawn on a canvas.
 */
const timesOf = ([handleX, handleY]: readonly [number, number]) => `(async () => {
  const view = document.getElementById('mesuro-iframe').contentWindow;
  const stage = view.document.querySelector('.mesuro-canvas');
  const layers = [...stage.querySelectorAll('.mesuro-layer')];
  const send = (target, type, x, y) => target.dispatchEvent(new view.PointerEvent(type, {
    pointerId: 1, isPrimary: true, pointerType: 'mouse', clientX: x, clientY: y, bubbles: true,
  }));
  stage.setPointerCapture = () => {};
  const { left, top, width, height } = stage.getBoundingClientRect();
  const zoom = Math.min((width - 72) / 4000, (height - 72) / 3000);
  const x = left + (width - 4000 * zoom) / 2 + ${handleX} * zoom;
  const y = top + (height - 3000 * zoom) / 2 + ${handleY} * zoom;

  async function timeMoves(target, canvases) {
    const times = [];
    for (let i = 0; i < ${MOVES}; i++) {
      // The drawing happens in the next frame, between these two callbacks.
      let start;
      view.requestAnimationFrame(() => { start = performance.now(); });
      const sent = performance.now();
      send(target, 'pointermove', x + i, y + (i % 7));
      await new Promise((done) => queueMicrotask(done));
      const handled = performance.now() - sent;
      await new Promise((done) => view.requestAnimationFrame(done));
      for (const canvas of canvases) canvas.getContext('2d').getImageData(0, 0, 1, 1);
      times.push(handled + performance.now() - start);
    }
    return times.sort((a, b) => a - b)[times.length >> 1];
  }

  const photo = new Image();
  photo.src = JSON.parse(window.benchProject).imageDataUrl;
  await photo.decode();
  const { width: w, height: h } = layers[0];
  const plain = Object.assign(view.document.createElement('canvas'), { width: w, height: h });
  const context = plain.getContext('2d');
  context.imageSmoothingQuality = 'medium';
  plain.addEventListener('pointermove', () => view.requestAnimationFrame(() => {
    context.clearRect(0, 0, w, h);
    context.drawImage(photo, 36, 36, 4000 * zoom, 3000 * zoom);
  }));

  const rounds = [];
  for (let round = 0; round < 5; round++) {
    const drawing = await timeMoves(plain, [plain]);
    send(stage, 'pointerdown', x, y);
    const move = await timeMoves(stage, layers);
    send(stage, 'pointermove', x, y);
    send(stage, 'pointerup', x, y);
    rounds.push({ drawing, move });
  }
  return rounds.sort((a, b) => a.move / a.drawing - b.move / b.drawing)[2];
})()`;

/** A press on a handle is an undo step. */
const PRESS_FORTY_TIMES = `
  const view = document.getElementById('mesuro-iframe').contentWindow;
  const stage = view.document.querySelector('.mesuro-canvas');
  const { left, top, width, height } = stage.getBoundingClientRect();
  const zoom = Math.min((width - 72) / 4000, (height - 72) / 3000);
  const clientX = left + (width - 4000 * zoom) / 2 + 60 * zoom;
  const clientY = top + (height - 3000 * zoom) / 2 + 60 * zoom;
  for (let i = 0; i < 40; i++)
    for (const type of ['pointerdown', 'pointerup'])
      stage.dispatchEvent(new view.PointerEvent(type, { pointerId: 1, isPrimary: true, clientX, clientY, bubbles: true }));
`;

/** Of all pictures and canvases that the page still refers to. */
async function countPixels(page: Page): Promise<number> {
  // Works through the debugging protocol, since a page cannot list its own objects: it takes a
  // handle on the prototype, asks for the objects that inherit from it, and adds up their sizes
  // inside the page.
  const session = await page.context().newCDPSession(page);
  let pixels = 0;
  for (const kind of ['HTMLImageElement', 'HTMLCanvasElement']) {
    const { result } = await session.send('Runtime.evaluate', { expression: `${kind}.prototype` });
    const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
    // Pictures count with their natural size, whatever size they are shown at; canvases have no
    // such property and fall back to their width and height. Only the sum is sent back, as a plain
    // number.
    const { result: sum } = await session.send('Runtime.callFunctionOn', {
      objectId: objects.objectId!,
      functionDeclaration: `function () {
        return this.reduce((sum, each) => sum + (each.naturalWidth ?? each.width) * (each.naturalHeight ?? each.height), 0);
      }`,
      returnByValue: true,
    });
    pixels += sum.value;
  }
  return pixels;
}

export default inBrowser(async () => {
  const { page } = await launchPage({ now: 'real', viewport: { width: 1920, height: 1040 } });
  // Made in the page because it needs a canvas to draw and encode the photo. The text comes back
  // here to be uploaded as a file.
  const project = await page.evaluate<string>(MAKE_PROJECT);
  // The timing script takes the photo for its plain canvas from this global, so it must be set
  // before the handles are timed.
  await page.evaluate((text) => Object.assign(window, { benchProject: text }), project);
  await page.evaluate('void openMesuroWorkspaceModal()');
  const editor = page.frameLocator('#mesuro-iframe');
  await editor.getByText('작업 ▾').click();
  // The wait is started before the click and awaited after it; a chooser that opened before anyone
  // listened would be missed.
  const chooser = page.waitForEvent('filechooser');
  await editor.getByText('📂 열기').click();
  const file = { name: 'bench.zrproj', mimeType: 'application/json', buffer: Buffer.from(project) };
  await (await chooser).setFiles(file);
  // The count of the signs shows that the project has been read. Measuring earlier would meet an
  // empty editor.
  await editor.getByText('50개').waitFor();

  // The memory is measured before the drags are timed, because each timed round presses on a
  // handle too and would add undo steps of its own to the count.
  const before = await countPixels(page);
  await page.evaluate(`(() => { ${PRESS_FORTY_TIMES} })()`);
  // If each step kept its own copy of the photo, forty of them would add 480 million pixels, far
  // beyond a growth of a fifth.
  const held = {
    what: 'pixels held after 40 undo steps ÷ before them',
    ratio: (await countPixels(page)) / before,
    goal: 1.2,
  };
  const lines = [];
  for (const [handle, point] of Object.entries(HANDLES)) {
    // The script turns a point on the photo into one on the screen, with a margin of 36 pixels
    // around the fitted photo. On a stage of 1272 × 972 the zoom is 0.3, so the corner at 60 lies
    // 36 + 18 = 54 pixels from the left edge. Each of five rounds takes the median of 40 moves for
    // the plain canvas and for the editor, and the round with the middle ratio is returned, so
    // both times come from the same round. The pointer goes back to its start before it is
    // released, so every round begins with the same shapes.
    const { move, drawing } = await page.evaluate<Record<'move' | 'drawing', number>>(timesOf(point));
    const times = `${move.toFixed(1)} ms, ${drawing.toFixed(1)} ms`;
    const what = `a move of the pointer that drags ${handle}, ${SHAPES} signs on 12 megapixels ÷ drawing the photo (${times})`;
    lines.push({ what, ratio: move / drawing, goal: 2 });
  }
  // The memory line is reported last although it was measured first.
  return [...lines, held];
});

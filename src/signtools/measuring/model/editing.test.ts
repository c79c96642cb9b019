/*
 * Plays presses, moves and releases into the measuring model and checks what they leave in the
 * shared `workspace` state, with no page or canvas in between. A length is told in a fixed order:
 * the reference is drawn, `typeLength` takes the number, and `applyRefPopover` turns both into the
 * scale in `cal`. Sizes are worked out from the state at the moment they are asked for, so a shape
 * can be drawn first and calibrated later. Refusals are read from `notice`.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Point } from './geometry';
import { interaction } from './interaction';
import { move, type Press, press, release } from './pointer';
import { readProject } from './project-file';
import {
  applyRefPopover,
  cancelFreeRotate,
  completeTwoPointTool,
  confirmFourCalibration,
  deleteShape,
  onFourDimInput,
  restartReference,
  selectTool,
  setFourPreset,
  startFreeRotate,
  switchMode,
  typeLength,
} from './tools';
import {
  metricsOf,
  notice,
  type Picture,
  pushUndo,
  redoAction,
  undoAction,
  update,
  workspace,
} from './workspace';

const photo = { naturalWidth: 1000, naturalHeight: 800 } as Picture;
/**
 * Taken before the first test changes anything, so that each test can go back to it.
 */
const start = workspace.get();
const MOUSE: Press = { button: 0, pointerType: 'mouse', ctrlKey: false, shiftKey: false, altKey: false };

beforeEach(() => {
  // Replaces the workspace with its undo and redo stacks, but `interaction` isn't reset here: a
  // drag that a test leaves unfinished could still be there for the next one.
  workspace.set({ ...start, img: photo, origImg: photo });
  notice.set(null);
});

const p = (x: number, y: number): Point => ({ x, y });
const state = () => workspace.get();
const sizes = () => state().shapes.map((shape) => metricsOf(shape).specText);

/**
 * Makes a single move, straight to the end. What depends on the way taken needs its own press,
 * moves and release.
 */
function drag(from: Point, to: Point, keys: Partial<Press> = {}) {
  const event = { ...MOUSE, ...keys };
  press(from, event);
  move(to, event);
  release(to, event);
}
const click = (at: Point, keys: Partial<Press> = {}) => drag(at, at, keys);

/** 4 mm per pixel. */
function calibrateByLine() {
  // The line is 250 pixels long and stands for 1000 mm.
  drag(p(100, 700), p(350, 700));
  typeLength(1000);
  applyRefPopover();
}

test('a line of known length gives the scale, and every shape its size', () => {
  selectTool('rect');
  drag(p(100, 100), p(200, 150));
  // There is no scale yet. The same rectangle reads 400×200 mm further down, because its 100 by 50
  // pixels are multiplied by 4 once the line has its length.
  expect(sizes()).toEqual(['기준 미설정']);
  selectTool('ref');
  calibrateByLine();
  expect(state().tool).toBe('rect');
  drag(p(300, 100), p(500, 200));
  expect(sizes()).toEqual(['400×200mm', '800×400mm']);
});

test('two parallels and a cross line are drawn and measured one after the other', () => {
  switchMode('persp');
  drag(p(100, 100), p(100, 500));
  expect(state().status).toMatch(/^원근 1\/3 완료/);
  // Drawn upwards, against the first parallel: the direction mustn't matter. The length is told
  // once, after both.
  drag(p(500, 450), p(500, 150));
  typeLength(2000);
  applyRefPopover();
  expect(state()).toMatchObject({ perspLen1: 2000, cal: null, status: expect.stringMatching(/^원근 2\/3/) });
  // From the very end of a parallel.
  drag(p(500, 450), p(100, 450));
  // Zero is refused, but the question stays open, so 1500 can be told without drawing the line
  // again.
  typeLength(0);
  applyRefPopover();
  expect(notice.get()?.text).toBe('올바른 길이(mm)를 입력해 주세요.');
  typeLength(1500);
  applyRefPopover();
  expect(state()).toMatchObject({ tool: 'rect', cal: { type: 'persp' } });
  selectTool('line');
  drag(p(130, 330), p(130, 200));
  drag(p(200, 300), p(300, 300));
  expect(state().shapes).toHaveLength(2);
});

test('undoing a reference line takes back the question for its length', () => {
  drag(p(100, 700), p(350, 700));
  undoAction();
  // The question went with the line, so applying neither calibrates nor complains about a length.
  applyRefPopover();
  expect(state()).toMatchObject({ refPts: [], cal: null, tool: 'ref' });
  expect(notice.get()).toBeNull();
});

test('click, move, click draws like a drag; a click on a shape selects it', () => {
  calibrateByLine();
  click(p(100, 100));
  move(p(180, 130), MOUSE);
  click(p(200, 150));
  drag(p(300, 100), p(500, 200));
  // The middle of the first rectangle. The click has to select it and not begin a third one.
  click(p(150, 125));
  expect(state()).toMatchObject({ selectedIdx: 0, draftPts: [] });
  expect(sizes()).toEqual(['400×200mm', '800×400mm']);
});

test('a handle is dragged, also with a drawing tool; Shift puts the rectangle straight again, Alt moves it', () => {
  calibrateByLine();
  drag(p(100, 100), p(200, 150));
  click(p(150, 125));
  drag(p(200, 150), p(240, 190));
  expect(state().shapes).toHaveLength(1);
  expect(state().shapes[0]!.pts[2]).toEqual(p(240, 190));
  // From the opposite corner at (100, 100) this makes 200 by 100 pixels, hence 800×400 mm,
  // whatever the free pull before did to the angles.
  drag(p(240, 190), p(300, 200), { shiftKey: true });
  expect(sizes()).toEqual(['800×400mm']);
  // This point now lies inside the rectangle. With Alt the shape goes along by (50, 10), as its
  // first corner shows.
  drag(p(200, 150), p(250, 160), { altKey: true });
  expect(state().shapes[0]!.pts[0]).toEqual(p(150, 110));
  // Each drag is one step: the move, the straightening and the free pull.
  for (let step = 0; step < 3; step++) undoAction();
  expect(sizes()).toEqual(['400×200mm']);
  press(p(100, 100), MOUSE);
  release(p(100, 100), MOUSE);
  expect(state().redoStack).toEqual([]);
});

test.each(['two', 'four'] as const)(
  'signs are drawn from the corners of the %s-point reference and of each other, which stay',
  (mode) => {
    if (mode === 'two') calibrateByLine();
    else {
      switchMode('four');
      // 250 by 50 pixels for 1000 by 200 mm is 4 mm per pixel again, so both modes expect the same
      // sizes.
      update({ refPts: [p(100, 700), p(350, 700), p(350, 750), p(100, 750)] });
      setFourPreset(1000, 200);
    }
    drag(p(100, 700), p(200, 650));
    drag(p(200, 650), p(300, 600));
    // Starts at the bottom right corner of the first sign, which isn't a corner of the reference.
    drag(p(200, 700), p(300, 650));
    expect(sizes()).toEqual(['400×200mm', '400×200mm', '400×200mm']);
    restartReference();
    // After a restart the corners can be pulled again, where the same press drew a sign before.
    if (mode === 'four') drag(state().refPts[0]!, p(100, 100));
    expect(state().refPts[0]).toEqual(mode === 'four' ? p(100, 100) : undefined);
  },
);

test.each([
  ['mouse', 35, 45],
  ['touch', 15, 25],
])(
  'by %s: four corners follow any pull until all are placed; then a short one corrects a corner, a longer one draws',
  (pointerType, short, long) => {
    const pull = (from: Point, to: Point) => drag(from, to, { pointerType });
    const places = [p(100, 400), p(200, 400), p(200, 600), p(100, 600)];
    switchMode('four');
    setFourPreset(1000, 2000);
    // The list is taken once, when the loop begins, so each corner is pulled from where it stood
    // at first.
    for (const [i, corner] of state().refPts.entries()) pull(corner, places[i]!);
    expect(state().refPts).toEqual(places);
    // The reference is 100 by 200 pixels for 1000 by 2000 mm, so 10 mm per pixel, and 300 by 100
    // pixels make 3,000×1,000 mm.
    pull(p(300, 100), p(600, 200));
    expect(sizes()).toEqual(['3,000×1,000mm']);

    pull(p(600, 200), p(600 + short, 200));
    pull(p(200, 400), p(200 + short, 400));
    expect(state()).toMatchObject({ shapes: { length: 1 }, refPts: { 1: p(200 + short, 400) } });
    // One undo for each correction. The reference has to be back in place too, or the sizes below
    // would be measured with another scale.
    undoAction();
    undoAction();
    expect(sizes()).toEqual(['3,000×1,000mm']);
    // The limit lies between 35 and 45 pixels for a mouse and between 15 and 25 for touch. Beyond
    // it the same corners begin new squares, such as 45 pixels for 450 mm.
    pull(p(600, 200), p(600 + long, 200 + long));
    pull(p(200, 400), p(200 + long, 400 - long));
    expect(sizes()).toEqual(['3,000×1,000mm', ...Array(2).fill(`${long * 10}×${long * 10}mm`)]);
  },
);

test('a corner that was pulled too far and comes back is corrected', () => {
  calibrateByLine();
  drag(p(100, 100), p(200, 150));
  press(p(200, 150), MOUSE);
  // These are 20, 80 and 25 pixels from the corner. The second is far enough to draw, but the
  // place of release decides.
  for (const x of [220, 280, 225]) move(p(x, 150), MOUSE);
  release(p(225, 150), MOUSE);
  expect(state()).toMatchObject({ shapes: { length: 1, 0: { pts: { 2: p(225, 150) } } }, draftPts: [] });
  undoAction();
  expect(sizes()).toEqual(['400×200mm']);
});

test('a reference line whose length wasn’t told is drawn anew from its end, and gives no scale before', () => {
  drag(p(100, 700), p(350, 700));
  drag(p(350, 700), p(400, 700));
  expect(state()).toMatchObject({ refPts: { 1: p(400, 700) }, cal: null });
  // Takes the question away unanswered. The next drag must draw a reference and ask again, not
  // measure with a length nobody told.
  workspace.patch({ pendingPopStage: null });
  drag(p(100, 700), p(300, 700));
  expect(state()).toMatchObject({ cal: null, pendingPopStage: { stage: 'two' } });
});

test('forty steps can be undone, and they share the photo', () => {
  selectTool('line');
  for (let i = 0; i < 41; i++) completeTwoPointTool(p(i * 20, 0), p(i * 20, 90), p(0, 0));
  // A set compares objects by identity, so a single entry means that no step holds its own copy of
  // the photo.
  expect(new Set(state().undoStack.map(({ img }) => img))).toEqual(new Set([photo]));
  // Of 41 lines the last 40 can be undone. The first one stays, and the five undos too many change
  // nothing.
  for (let i = 0; i < 45; i++) undoAction();
  expect(state().shapes).toHaveLength(1);
  redoAction();
  expect(state().shapes.map(({ name }) => name)).toEqual(['선분치수 1', '선분치수 2']);
});

test('a polygon closes at its first vertex; the secondary button drops one of two vertices', () => {
  calibrateByLine();
  selectTool('poly');
  for (const at of [p(100, 100), p(200, 100)]) click(at);
  press(p(0, 0), { ...MOUSE, button: 2 });
  expect(state()).toMatchObject({ draftPts: [], shapes: [] });
  // The last click is about 11 pixels from the first vertex and closes the polygon instead of
  // adding a vertex. What is left is half a square of 0.4 m, so 0.08 ㎡.
  for (const at of [p(100, 100), p(200, 100), p(200, 200), p(108, 108)]) click(at);
  expect(sizes()).toEqual(['400×400mm (0.08㎡)']);
});

test('four corners tell no scale until one was moved or the size confirmed', () => {
  switchMode('four');
  const [corner] = state().refPts;
  onFourDimInput({ width: 1200 });
  // A press without a move doesn't count as placing the corner, nor does the width typed before it
  // as a confirmation.
  press(corner!, MOUSE);
  release(corner!, MOUSE);
  expect(state()).toMatchObject({ cal: null, tool: 'rect' });
  confirmFourCalibration();
  expect(state().cal).toMatchObject({ type: 'four' });
  restartReference();
  expect(state().cal).toBeNull();
  drag(state().refPts[0]!, p(100, 100));
  expect(state().cal).toMatchObject({ type: 'four' });
});

test('an undone free rotation doesn’t open its bar again', () => {
  startFreeRotate();
  // As the rotation does before it turns the photo.
  pushUndo();
  cancelFreeRotate();
  undoAction();
  expect(state().tool).toBe('ref');
});

test('corners on one line are refused and leave no scale', () => {
  switchMode('four');
  selectTool('four_click');
  for (const at of [p(100, 100), p(200, 200), p(300, 300), p(400, 400)]) click(at);
  expect(state().cal).toBeNull();
  expect(notice.get()?.text).toBe('4개 기준점 모서리가 서로 겹치지 않게 배치해 주세요.');
  // Telling a size doesn't help while the corners are on one line; the refusal comes again.
  setFourPreset(900, 2100);
  expect(notice.get()?.text).toContain('겹치지 않게');
});

test('a corner that is dragged past its neighbour stays in the hand', () => {
  switchMode('four');
  update({ refPts: [p(300, 300), p(500, 300), p(500, 500), p(300, 500)] });
  press(p(300, 300), MOUSE);
  // The neighbour stands at x = 500, so the corner passes it between the first and second move.
  // Its index may change with that, which is why the points are looked up by content below.
  for (const x of [400, 550, 700]) move(p(x, 310), MOUSE);
  expect(interaction.get().dragState).toMatchObject({ kind: 'ref_corner' });
  release(p(700, 310), MOUSE);
  expect(state().refPts).toContainEqual(p(700, 310));
  expect(state().refPts).toContainEqual(p(500, 300));
  expect(state().cal).not.toBeNull();
});

test('deleting a shape above the selected one keeps the selection', () => {
  selectTool('line');
  for (const x of [100, 200, 300]) completeTwoPointTool(p(x, 0), p(x, 90), p(0, 0));
  const selected = state().shapes[2];
  // The selected shape slides from index 2 to 1, and the selection must follow it. Deleting index
  // 1 next removes that shape itself, and the selection falls to the one left.
  deleteShape(0);
  expect(state().shapes[state().selectedIdx]).toBe(selected);
  deleteShape(1);
  expect(state().selectedIdx).toBe(0);
});

test('projects of earlier versions and damaged ones are read as far as they make sense', () => {
  const line = { type: 'line', points: [p(0, 0), p(10, 0)] };
  const damaged = [
    null,
    { type: 'poly', pts: [p(0, 0), p(1, 1)] },
    { type: 'star', pts: [p(0, 0)] },
    { pts: 'x' },
  ];
  // Numbers may be stored as text: '1' is read as 1 and '900' as 900, while a width of 0 gives way
  // to 1000.
  const project = readProject({
    ref: [{ x: '1', y: 2 }, p(3, 4)],
    refW: 0,
    refH: '900',
    shapes: [line, ...damaged, { ...line, points: [p(0, 0), { x: 'far', y: 0 }] }],
  });
  expect(project).toMatchObject({
    mode: 'two',
    refPts: [p(1, 2), p(3, 4)],
    refW: 1000,
    refH: 900,
    shapeSeq: 1,
  });
  // One of six entries survives, with its missing id, name and colour filled in. A single
  // unreadable point is enough to drop a whole line.
  expect(project.shapes).toEqual([
    { id: 'sh_0', type: 'line', name: '측정 1', color: '#46e5a3', pts: [p(0, 0), p(10, 0)] },
  ]);
});

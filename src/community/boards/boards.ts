/*
 * Builds each board once on import, so importers share its state.
 */
import { createBoard } from './board';
import { KINDS } from './kinds';

export const boards = {
  lounge: createBoard(KINDS.lounge),
  gallery: createBoard(KINDS.gallery),
  trade: createBoard(KINDS.trade),
  jobs: createBoard(KINDS.jobs),
};

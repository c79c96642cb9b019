/** What the rest of the program uses of the boards once they are loaded. */
export { commands } from './commands';
export { PostDetailModal } from './detail-view';

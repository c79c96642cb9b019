/** The built page for a measurement, whose events weigh what a firm's do. */
import { closeBrowser, launchPage as launch, type PageOptions } from '../../../test/browser';
import { withFullWeight } from './firm';

/** Measures, and closes what was opened for it. */
export const inBrowser =
  <T>(measure: () => Promise<T>) =>
  (): Promise<T> =>
    measure().finally(closeBrowser);

export const launchPage = ({ events, ...options }: PageOptions) =>
  launch({ ...options, events: events?.map(withFullWeight) });

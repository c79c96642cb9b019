/** The built page for a measurement, whose events weigh what a firm's do. */
import { launchPage as launch, type PageOptions } from '../../../test/browser';
import { withFullWeight } from './firm';

export { closeBrowser } from '../../../test/browser';

export const launchPage = ({ events, ...options }: PageOptions) =>
  launch({ ...options, events: events?.map(withFullWeight) });

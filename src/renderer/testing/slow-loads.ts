import { onTestFinished } from 'vitest';
import { beginLoad, endLoad } from '../client/loads-under-way';

/** What a change has stored isn't back on screen until the answer is called, or the test ends. */
export function holdLoads(): () => void {
  const query = {};
  const release = () => endLoad(query);
  beginLoad(query);
  onTestFinished(release);
  return release;
}

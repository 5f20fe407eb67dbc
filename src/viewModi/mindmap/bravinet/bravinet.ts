/**
 * Bravinet, the library that draws legacy mind maps. A host calls `init` once its page has the elements of `page.ts`.
 *
 *     gesture -> canvas view -> presenter -> action -> model -> event bus -> canvas view, navigator
 *                                                         \--> undo history, the host's `save`
 */
import '/templates/lazy-modules/tavrin.viewModi.mindmap/bravinet.css';
import { trackError } from './analytics';
import { ApplicationController, type HostInterface } from './applicationController';
import { type Config, configure } from './config';

export const VERSION = '0.7.2';

export function init(options: Partial<Config> = {}): HostInterface {
  configure(options);
  // Does nothing if this listener was already added.
  window.addEventListener('error', trackError);
  return new ApplicationController().go();
}

/*
 * Hands tree and list subscriptions to their port; without a port, nothing starts.
 */
import type { Commands, CommandTools } from '../../types';

export default ({ followTree, showList }: CommandTools): Commands => ({
  followTree: (follower, port) => port && followTree(port, follower),
  showList: (shown, port) => port && showList(port, shown),
});

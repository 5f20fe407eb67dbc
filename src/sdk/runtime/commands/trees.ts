import type { Commands, CommandTools } from '../../types';

export default ({ followTree }: CommandTools): Commands => ({
  followTree: (follower, port) => port && followTree(port, follower),
});

import { module } from '../../framework/modules';
import { VirtualScroller } from './api';

module('tavrin.libraries').constant('VirtualScroller', VirtualScroller);

// also for callers outside the injector
Object.assign(window, { VirtualScroller });

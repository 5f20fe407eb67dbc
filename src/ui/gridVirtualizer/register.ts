import { module } from '../../framework/modules';
import { VirtualScroller } from './api';

module('tavrin.libraries').constant('VirtualScroller', VirtualScroller);

// also available to scripts without the injector
Object.assign(window, { VirtualScroller });

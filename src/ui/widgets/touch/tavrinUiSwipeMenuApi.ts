import { module } from '../../../framework/modules';

/** The data key under which a row's container stores the API of its swipe menu. */
module('tavrin.ui').constant('TavrinUiSwipeMenuApi', { data: { api: 'tavrinUiSwipeMenuApi' } });

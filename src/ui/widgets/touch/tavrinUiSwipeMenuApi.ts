import { module } from '../../../framework/modules';

/** Where a row's container keeps the handle of its swipe menu. */
module('tavrin.ui').constant('TavrinUiSwipeMenuApi', { data: { api: 'tavrinUiSwipeMenuApi' } });

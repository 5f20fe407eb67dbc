import jQuery from 'jquery';

// The screen framework takes whatever wrapper it finds on the window when it is evaluated: this file must run before it.
(window as any).jQuery = jQuery;

export { jQuery };

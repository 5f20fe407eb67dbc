/** The parts of which jQuery is made. They belong to one jQuery object, which `core.js` gives. */
declare module 'jquery/src/*.js' {
  export const jQuery: unknown;
}

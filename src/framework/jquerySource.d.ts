/** The parts of which the element wrapper is made. They belong to one wrapper, which `core.js` gives. */
declare module 'jquery/src/*.js' {
  export const jQuery: unknown;
}

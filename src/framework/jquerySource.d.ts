// First in `tsconfig.json`: AngularJS extends the type `JQuery`, which only resolves when jQuery has declared it before.
/// <reference types="jquery" />

/** The parts of which jQuery is made. They belong to one jQuery object, which `core.js` gives. */
declare module 'jquery/src/*.js' {
  export const jQuery: unknown;
}

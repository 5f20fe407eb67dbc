/** Scrollable areas. */

export interface ScrollOptions {
  suppressScrollX?: boolean;
  suppressScrollY?: boolean;
  /** The number of pixels by which the content may be larger without being scrollable. */
  scrollXMarginOffset?: number;
  scrollYMarginOffset?: number;
  useKeyboard?: boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Makes an element scrollable until the scope is destroyed, like the attribute `tavrin-ui-scrollpane`. */
    tavrinUiScrollpaneInit: (options: {
      scope: angular.IScope;
      element: JQLite;
      attributes: Readonly<Record<string, string>> | angular.IAttributes;
    }) => void;
  }
}

/** Returns the elements that the host's page provides. Each is inside the previous one. */
export const getViewElement = () => document.getElementById('tavrin-mindmap-view')!;
export const getScrollContainer = () => document.getElementById('tavrin-mindmap-view-canvas-container')!;
export const getDrawingArea = () => document.getElementById('tavrin-mindmap-view-drawing-area')!;

export const withId = <Kind extends Element>(id: string, element: Kind) => Object.assign(element, { id });

import { toKebabCase } from '../../binding/utils/codeNames';

/**
 * Makes a function that draws one component at a time into the host element, and passes each value as an attribute. Adds the element to
 * the page before linking it, because controls look for the surrounding form.
 */
export function makeComponentRenderer($compile: angular.ICompileService, scope: angular.IScope, host: JQLite) {
  let currentScope: angular.IScope | undefined;
  return (component: string | null, values: Record<string, unknown>) => {
    currentScope?.$destroy();
    host.empty();
    if (!component) return;
    const element = document.createElement(toKebabCase(component));
    for (const name of Object.keys(values)) element.setAttribute(toKebabCase(name), name);
    host.append(element);
    currentScope = Object.assign(scope.$new(), values);
    $compile(element)(currentScope);
  };
}

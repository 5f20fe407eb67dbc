import { toKebabCase } from '../../binding/utils/codeNames';

/**
 * Draws one component at a time into the host. Each value is passed as the attribute of its name. The element joins the page
 * before it is linked, because controls look for the form around them.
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

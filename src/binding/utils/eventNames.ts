/** Adds a namespace to event names, so that their listeners can be removed together. Without names, returns only the namespace. */
export const getNamespaceEventsFn =
  (namespace: string | number) =>
  (names?: string | string[], ...unexpected: unknown[]): string => {
    if (unexpected.length > 0) {
      console.error('namespaceEvents only accepts one parameter, which can be an array. Got invalid second parameter:', unexpected[0]);
    }
    if (names === undefined) return `.${namespace}`;
    const list = Array.isArray(names) ? names : names.split(' ');
    return list.map((name) => `${name}.${namespace}`).join(' ');
  };

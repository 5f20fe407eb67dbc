// Names in code have neither accents nor spaces, so these functions are much smaller than those of lodash.

/** "fontSize" becomes "font-size". */
export const toKebabCase = (name: string): string =>
  name
    .replace(/([a-z\d])([A-Z])|([A-Z])(?=[A-Z][a-z])/g, (_, end = '', start = '', capital = '') =>
      capital ? `${capital}-` : `${end}-${start}`,
    )
    .replace(/[^A-Za-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase();

/** "font-size" becomes "fontSize". */
export const toCamelCase = (name: string): string => toKebabCase(name).replace(/-(\w)/g, (_, letter) => letter.toUpperCase());

// names in code have neither accents nor blanks: the general functions for words are much larger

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

/** Estimates the memory of plain data without circular references. */
export function sizeOfObjectInBytes(value: unknown): number {
  switch (typeof value) {
    case 'string':
      return value.length * 2;
    case 'boolean':
      return 4;
    case 'number':
      return 8;
    case 'object': {
      if (value === null) return 0;
      let size = 0;
      for (const [key, inner] of Object.entries(value)) {
        try {
          size += key.length * 2 + sizeOfObjectInBytes(inner);
        } catch {
          // the object is nested too deeply, so there is no useful estimate
          size = 0;
        }
      }
      return size;
    }
    default:
      return 0;
  }
}

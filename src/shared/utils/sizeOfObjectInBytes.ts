/** Estimated memory of plain data without cycles. */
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
          // too deep to measure: what has been counted so far is no estimate of anything
          size = 0;
        }
      }
      return size;
    }
    default:
      return 0;
  }
}

/** Returns the position of the first finger. */
export const pointOf = ({ touches }: TouchEvent) => ({ x: touches[0]?.clientX ?? 0, y: touches[0]?.clientY ?? 0 });

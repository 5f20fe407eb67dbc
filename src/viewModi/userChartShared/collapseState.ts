/** Tracks which rows of a tree are collapsed. A path contains the keys from the top level down to a row. */
export interface GroupCollapseState {
  defaultValue: boolean;
  flags: Readonly<Record<string, boolean>>;
}
type Path = readonly (string | number)[];

export const allCollapsed: GroupCollapseState = { defaultValue: true, flags: {} };
export const allExpanded: GroupCollapseState = { defaultValue: false, flags: {} };

export const getPathKey = (path: Path) => JSON.stringify(path);
export const isPathCollapsed = ({ defaultValue, flags }: GroupCollapseState, path: Path) => flags[getPathKey(path)] ?? defaultValue;

export const togglePathCollapsed = (state: GroupCollapseState, path: Path): GroupCollapseState => ({
  ...state,
  flags: { ...state.flags, [getPathKey(path)]: !isPathCollapsed(state, path) },
});

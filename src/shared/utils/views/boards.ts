/** As `aggregateBy` of a board: each column shows how many cards it holds. */
export const COUNT = 'COUNT';

/** The settings of a new board whose columns are the options of a field. */
export const groupBoardBy = ({ shortId }: { shortId: string }) => ({ sortByX: shortId, sortByY: null, aggregateBy: COUNT });

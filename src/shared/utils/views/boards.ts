/** As the `aggregateBy` of a board, this shows the number of cards in each column. */
export const COUNT = 'COUNT';

/** The settings of a new board whose columns are the options of a field. */
export const groupBoardBy = ({ shortId }: { shortId: string }) => ({ sortByX: shortId, sortByY: null, aggregateBy: COUNT });

import { listViewModi } from '../../shared/constants/views';
import type { View } from '../../shared/records';
import type { TavrinUrlService } from '../../shell/contracts';

type ViewType = Pick<View, 'type'>;

const showsPages = ({ type }: ViewType) => type === listViewModi.WIKI || type === listViewModi.OUTLINE;

/** Details stay open in the other view. A page of a wiki or outline does not, since other views would open its details. */
export const keepsEntry = (urls: TavrinUrlService, from: ViewType | null, to: ViewType) =>
  urls.state$.getValue().name === urls.getEntryStateName() && !(from && showsPages(from) && !showsPages(to));

export const goToView = (urls: TavrinUrlService, from: ViewType | null, { type, shortId: viewShortId }: View) =>
  keepsEntry(urls, from, { type }) ? urls.goToEntryState({ viewShortId }) : urls.goToViewState({ viewShortId });

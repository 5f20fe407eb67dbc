import { sortBy } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FieldsOfView } from '../contracts';

/** Returns the visible fields of a view in its order. Fields without a position follow in the order of the list. */
export const listUserConfig: FieldsOfView = (view, elements) => {
  if (!view) return [...elements];
  const visible = elements.filter((element) => !view.getElementConfig(element).isHidden);
  const order = view.getElementOrder();
  if (!order) return sortBy(visible, 'id');
  return sortBy(visible, ({ uuid, sortOrder }) => (order.includes(uuid) ? order.indexOf(uuid) : visible.length + sortOrder));
};

/** Returns all fields, including hidden ones: first those with a position in the view, then the others in the given order. */
export const listUserConfigWithHidden: FieldsOfView = (view, elements) => {
  const order = view?.getElementOrder() ?? [];
  return sortBy(elements, ({ uuid }) => (order.includes(uuid) ? order.indexOf(uuid) : order.length));
};

module('kelbro.list')
  .filter(
    'listUserConfig',
    inject([], () => listUserConfig),
  )
  .filter(
    'listUserConfigWithHidden',
    inject([], () => listUserConfigWithHidden),
  );

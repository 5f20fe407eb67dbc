import { sortBy } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FieldsOfView } from '../contracts';

/** The fields that a view shows, in its order. Fields that the order does not name follow by their place in the list. */
export const listUserConfig: FieldsOfView = (view, elements) => {
  if (!view) return [...elements];
  const visible = elements.filter((element) => !view.getElementConfig(element).isHidden);
  const order = view.getElementOrder();
  if (!order) return sortBy(visible, 'id');
  return sortBy(visible, ({ uuid, sortOrder }) => (order.includes(uuid) ? order.indexOf(uuid) : visible.length + sortOrder));
};

/** All fields, hidden ones too: first those that the view's order names, then the others as given. */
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

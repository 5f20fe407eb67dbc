import { module } from '../../framework/modules';

/** Names by which other code recognizes an inline edit. */
module('tavrin.ui').constant('TavrinInlineEditInterface', {
  classes: {
    inProgress: 'tavrin-inline-edit-in-progress',
    input: 'tavrin-inline-edit-input',
    multiline: 'tavrin-inline-edit-multiline',
  },
  attributes: { container: 'tavrin-inline-edit-container', trigger: 'tavrin-inline-edit-trigger' },
  events: { namespace: 'tavrinInlineEdit', longClick: 'tavrin-long-click' },
  data: { api: 'tavrinInlineEditApi' },
});

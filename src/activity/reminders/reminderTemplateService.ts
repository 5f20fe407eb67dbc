/*
 * Keeps the current user's default reminders in memory and notifies listeners when they differ. A
 * push message, a user change or an explicit call starts a load, and a request counter makes sure
 * that only the newest response is applied. Removed fields drop their templates without a request.
 * The listeners for fields and pushes are set up with the service, but the first load waits for
 * init.
 */
import { reject } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ReminderTemplate } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ReminderTemplateService } from '../contracts';
import { onUserChange } from '../onUserChange';
import { onFieldsGone } from './onFieldsGone';

module('tavrin.reminders').factory(
  'ReminderTemplateService',
  inject(
    ['$injector', '$rootScope', 'AuthenticationService', 'ReminderModelService', 'TavrinStore'],
    ($injector, $rootScope, AuthenticationService, ReminderModelService, TavrinStore): ReminderTemplateService => {
      const { onChange, triggerChange } = ChangeCallbackMixin<{ oldTemplates: ReminderTemplate[]; newTemplates: ReminderTemplate[] }>();
      let templates: ReminderTemplate[] = [];
      let latestRequest = 0;

      function apply(newTemplates: ReminderTemplate[]) {
        const oldTemplates = templates;
        // Only uuid and offset are compared, and the order doesn't matter. Together with equal
        // lengths this detects additions, removals and new offsets.
        const isHeld = ({ uuid, offset }: ReminderTemplate) => oldTemplates.some((held) => held.uuid === uuid && held.offset === offset);
        if (newTemplates.length === oldTemplates.length && newTemplates.every(isHeld)) return;
        templates = newTemplates;
        triggerChange({ oldTemplates, newTemplates });
      }

      async function loadReminderTemplates() {
        const request = ++latestRequest;
        const loaded = await ReminderModelService.getReminderTemplatesForMe();
        // If request 1 answers after request 2 has started, the numbers differ and its response is
        // ignored. The caller then gets the templates held at that moment.
        if (request === latestRequest) apply(loaded);
        return templates;
      }
      const load = () => void loadReminderTemplates().catch((error) => console.warn('The default reminders could not be loaded.', error));

      onFieldsGone({ $rootScope, TavrinStore }, (isGone) => apply(reject(templates, isGone)));
      $rootScope.$on('socket::push::remindertemplates', load);

      return {
        onChange,
        triggerChange,
        loadReminderTemplates,
        init: () =>
          onUserChange(AuthenticationService, (userId) => {
            // Makes a response still on its way for the previous user outdated, even if no new
            // load follows.
            latestRequest += 1;
            apply([]);
            if (userId) load();
          }),
        // A criterion left out is replaced by the template's own value and so fits it. With only a
        // listId, the first template of that list is returned.
        getReminderTemplate: ({ listId, elementId }) =>
          templates.find((held) => (elementId ?? held.elementId) === held.elementId && (listId ?? held.listId) === held.listId),
        // The held templates aren't touched here; the new one appears with a later load.
        addReminderAsTemplate: ({ offset, listId, elementId, userId }) =>
          ReminderModelService.addReminderTemplateForMe({
            uuid: createUuid(),
            offset: offset ?? undefined,
            listId,
            elementId: elementId ?? undefined,
            userId,
          }),

        openReminderTemplateModal: (parameters) =>
          $injector
            .get('tavrinLazyLoad')
            .makeDialog(
              'tavrin.dialogs',
              'ReminderTemplateDialog',
            )(parameters)
            .then((dialog) => dialog.open()),
      };
    },
  ),
);

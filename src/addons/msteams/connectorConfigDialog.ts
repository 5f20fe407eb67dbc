import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { CODES, type List, type Webhook } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import type { Language } from '../../shell/contracts';
import type { TeamsPageConfig } from '../contracts';

const triggers = Object.entries(CODES.triggerTypes)
  .filter(([key]) => key !== 'ENTRIES_CHANGED_FOR_ELEMENT' && key !== 'NEW_NOTIFICATIONS')
  .map(([key, type]) => ({
    key,
    type,
    nameTranslateId: `TRIGGER_TYPES.${key}`,
    descriptionTranslateId: `TRIGGER_TYPE_DESCRIPTIONS.${key}`,
  }));
type ConnectorTriggerOption = (typeof triggers)[number];

const controller = inject(
  ['$scope', '$translate', 'appConfig', 'MSTeamsService', 'TavrinLanguageService', 'tavrinLazyLoad', 'TavrinStore', 'TavrinUrlService'],
  (
    $scope,
    $translate,
    appConfig,
    MSTeamsService,
    { availableLanguages, getSelectedLanguage },
    { makeDialog },
    TavrinStore,
    TavrinUrlService,
  ) => {
    const config$ = ObservableValue<TeamsPageConfig | null>(null);
    const initialized$ = ObservableValue<boolean>(false);
    const isHostMissing$ = ObservableValue<boolean>(false);
    const connectorConfigForbidden$ = ObservableValue<boolean>(false);
    const selectedList$ = ObservableValue<List | null>(null);
    const selectedTrigger$ = ObservableValue<ConnectorTriggerOption>(triggers[0]);
    const selectedLanguage$ = ObservableValue<Language | undefined>(getSelectedLanguage());
    const isReady$ = computed($scope, [initialized$, selectedList$, selectedLanguage$], (...values) => values.every(Boolean));
    /** The webhooks that the next save replaces. They include one whose save failed halfway. */
    let webhookIds: number[] = [];

    async function loadWebhook(id: number) {
      const webhook: Webhook = await TavrinStore.getThirdPartyWebhook(id);
      webhookIds = [webhook.id];
      selectedTrigger$.setValue(triggers.find(({ type }) => type === webhook.triggerType) ?? triggers[0]);
      selectedLanguage$.setValue(availableLanguages.find(({ key }) => key === webhook.locale) ?? getSelectedLanguage());
      // if the list no longer exists, the user selects another one
      selectedList$.setValue(
        await TavrinStore.list({ id: webhook.listId })
          .load()
          .catch(() => null),
      );
    }

    async function start() {
      const config = await MSTeamsService.getSettings();
      if (!config) throw new Error('Microsoft Teams settings could not be loaded.');
      config$.setValue(config);
      if (config.entityId) {
        await loadWebhook(Number.parseInt(String(config.entityId), 10)).catch((error) =>
          connectorConfigForbidden$.setValue(errorOf(error)?.code === TavrinErrorCodes.FORBIDDEN.code),
        );
      }
      initialized$.setValue(true);
    }

    /** Creates the new webhook first, so that the channel keeps the old one if this fails. */
    async function save(): Promise<TeamsPageConfig> {
      const [list, language] = [selectedList$.getValue(), selectedLanguage$.getValue()];
      const url = config$.getValue()?.webhookUrl;
      if (!isReady$.getValue() || !list || !language || !url) throw new Error('Invalid connector config.');
      const webhook: Webhook = await TavrinStore.createThirdPartyWebhook({
        provider: 'msteams',
        listId: list.id,
        triggerType: selectedTrigger$.getValue().type,
        locale: language.key,
        url,
      });
      const replaced = webhookIds;
      webhookIds = [...replaced, webhook.id];
      for (const id of replaced) {
        await TavrinStore.deleteThirdPartyWebhook(id).catch((error: unknown) => {
          if (errorOf(error)?.code !== TavrinErrorCodes.NOT_FOUND.code) throw error;
        });
      }
      return {
        entityId: webhook.id,
        configName: $translate.instant('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.CONFIG_NAME', { list: list.name }),
        contentUrl: TavrinUrlService.getAbsolutePathOfState('msteams.connector-config', { iframesource: 'msteams' }),
      };
    }

    start().catch((error) => {
      console.warn(error);
      isHostMissing$.setValue(true);
    });
    MSTeamsService.registerSettingsProvider(save).then(undefined, console.warn);
    onScopeEnd(
      $scope,
      isReady$.stream((isReady) => void MSTeamsService.updateReadyState(isReady).then(undefined, console.warn)),
    );

    const SelectDialog = makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
    expose($scope, {
      initialized$,
      isHostMissing$,
      connectorConfigForbidden$,
      selectedList$,
      selectedTrigger$,
      selectedLanguage$,
      SelectListDialog: () => appConfig.getInContext('SelectListDialog')?.({ selectedList: selectedList$.getValue() }),
      SelectTriggerDialog: () =>
        SelectDialog<ConnectorTriggerOption>({
          titleTranslateId: 'INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.TRIGGER_TYPE',
          options: triggers,
          key: 'key',
          initialOption: selectedTrigger$.getValue(),
          getTitleForOption: ({ nameTranslateId }) => $translate.instant(nameTranslateId),
          getSubTitleForOption: ({ descriptionTranslateId }) => $translate.instant(descriptionTranslateId),
          submitOnSelect: true,
        }),
      SelectLanguageDialog: () =>
        SelectDialog<Language>({
          titleTranslateId: 'INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.LOCALE',
          options: availableLanguages,
          key: 'key',
          displayKey: 'name',
          initialOption: selectedLanguage$.getValue(),
          submitOnSelect: true,
        }),
    });
  },
);

lazyModule('tavrin.integrations.msteams').factory(
  'MSTeamsConnectorConfigDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('INTEGRATIONS.MSTEAMS.CONNECTOR_CONFIG.HEADING'),
          templateUrl: '/lazy-modules/tavrin.integrations.msteams/connector-config-dialog',
          controller,
        }),
  ),
);

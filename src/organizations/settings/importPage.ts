import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationUser, UserImportResult } from '../../shared/records';
import { type Column, findColumns, findImportMistake, guessColumns, type ParsedFile, readUsers } from './userImport';

const PAGE_SIZE = 10;
type Field = 'email' | 'name';

lazyModule('tavrin.organization.settings').factory(
  'ImportOrganizationUsersDialog',
  inject(
    ['OrganizationSettingsService'],
    (settings) =>
      ({ organization$ }) =>
        settings.createPage({
          titleId: 'IMPORT_USERS',
          templateUrl: '/lazy-modules/tavrin.organization.settings/import-page',
          controller: inject(
            [
              '$dialog',
              '$injector',
              '$scope',
              '$translate',
              'TavrinCSVService',
              'TavrinFileService',
              'TavrinUiSelectDialog',
              'TavrinOrganizationService',
            ],
            ($dialog, $injector, $scope, $translate, TavrinCSVService, TavrinFileService, TavrinUiSelectDialog, organizations) => {
              const file$ = ObservableValue<{ name: string; info: string } | null>(null);
              const parsed$ = ObservableValue<ParsedFile | null>(null);
              const isReading$ = ObservableValue(false);
              const isImporting$ = ObservableValue(false);
              const useFirstRowAsHeader$ = ObservableValue(true);
              const choice$ = ObservableValue<Partial<Record<Field, Column>>>({});
              const importResults$ = ObservableValue<UserImportResult | null>(null);
              let hasImported = false;

              const columns$ = computed($scope, [parsed$, useFirstRowAsHeader$], (parsed, hasHeader) =>
                findColumns(parsed?.data ?? [], hasHeader, (number) => $translate.instant('ORGANIZATION_USER_IMPORT_COLUMN', { number })),
              );
              onScopeEnd(
                $scope,
                columns$.onChange((columns) => choice$.setValue(guessColumns(columns))),
              );
              // changing the file or the switch selects the columns again
              const users$ = computed($scope, [choice$], (choice) =>
                readUsers(parsed$.getValue()?.data ?? [], useFirstRowAsHeader$.getValue(), choice),
              );
              const mistakeId$ = computed($scope, [users$], (users) => findImportMistake(parsed$.getValue(), users));
              const canImport$ = computed(
                $scope,
                [users$, mistakeId$, isImporting$, importResults$],
                (users, mistakeId, isImporting, results) => users.length > 0 && !mistakeId && !isImporting && !results,
              );

              const users = paginate($scope, users$, PAGE_SIZE);
              const importedSections = (
                [
                  ['createdUsers', 'ORGANIZATION_USER_IMPORT_IMPORTED_USERS'],
                  ['existingOrganizationUsers', 'ORGANIZATION_USER_IMPORT_EXISTING_ORGANIZATION_USERS'],
                  ['existingExternalUsers', 'ORGANIZATION_USER_IMPORT_EXISTING_EXTRENAL_USERS'],
                ] as const
              ).map(([key, titleId]) => {
                const imported$ = computed($scope, [importResults$], (results) => results?.[key] ?? []);
                return { titleId, users: paginate($scope, imported$, PAGE_SIZE) };
              });
              onScopeEnd(
                $scope,
                users$.onChange(() => {
                  importResults$.setValue(null);
                  users.reset();
                  for (const section of importedSections) section.users.reset();
                }),
              );

              expose($scope, {
                file$,
                parsed$,
                isReading$,
                isImporting$,
                useFirstRowAsHeader$,
                choice$,
                importResults$,
                mistakeId$,
                canImport$,
                users,
                importedSections,
                getAddresses: ({ emails }: OrganizationUser) => emails.map(({ email }) => email).join(', '),
                async selectFiles([file]: File[]) {
                  if (isReading$.getValue()) return;
                  file$.setValue(file ? { name: file.name, info: TavrinFileService.getFileBlobInfoString(file) } : null);
                  parsed$.setValue(null);
                  if (!file) return;
                  isReading$.setValue(true);
                  parsed$.setValue(await TavrinCSVService.parse(file).catch((error): ParsedFile => ({ data: [], errors: [error] })));
                  isReading$.setValue(false);
                },
                getColumnDialog: (field: Field) =>
                  columns$.getValue().length
                    ? TavrinUiSelectDialog<Column>({
                        options: columns$.getValue(),
                        initialOption: choice$.getValue()[field],
                        key: 'index',
                        displayKey: 'name',
                        titleTranslateId: field === 'email' ? 'ADD_MEMBER_DIALOG.EMAIL' : 'ADD_MEMBER_DIALOG.NAME',
                      })
                    : null,
                selectColumn(field: Field, column: Column) {
                  const otherField = field === 'email' ? 'name' : 'email';
                  const other = choice$.getValue()[otherField];
                  choice$.setValue({ [field]: column, [otherField]: other?.index === column.index ? undefined : other });
                },
                async importUsers() {
                  if (!canImport$.getValue()) return;
                  const tellFailure = startAttempt($injector, { textId: 'ORGANIZATION_USER_IMPORT_FAILED' });
                  isImporting$.setValue(true);
                  try {
                    importResults$.setValue(
                      await organizations.importOrganizationUsers({
                        organizationId: organization$.getValue().id,
                        users: users$.getValue(),
                      }),
                    );
                    hasImported = true;
                  } catch (error) {
                    tellFailure(error);
                  }
                  isImporting$.setValue(false);
                },
              });
              $dialog.setCloseHandler(({ resolve, reject }) => (hasImported ? resolve(true) : reject()));
            },
          ),
        }),
  ),
);

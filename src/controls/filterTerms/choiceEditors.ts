import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import { moment } from '../../shared/dateTime';
import type { PredefinedCategory } from '../../shared/records';
import { toDayString } from '../../shared/utils/dates/dates';
import type { DateFilterOption } from '../contracts';
import { isInModus } from './isTermActive';
import { editorDirective } from './termEditor';
import '/templates/shared/controls/tavrin-categories-edit.css';
import { isFoundBy } from '../../shared/utils/foldText';

const { EVERYTIME, CUSTOM } = dateTimeFilterModi;
const levels = [...Array(10).keys()];
/** Number of options that are shown at first. */
const defaultLimit = 15;

lazyModule('tavrin.controls.filter')
  .directive(
    'kelbroUiCheckboxFilter',
    inject(['connectTermEditor'], (connectTermEditor) =>
      editorDirective('/lazy-modules/tavrin.controls.filter/checkboxFilter', (scope, attributes) => {
        const editor = connectTermEditor(scope, attributes);
        const checked$ = ObservableValue(editor.filterTerm.checked);

        expose(editor, {
          checked$,
          /** Selecting the current value again resets it, and the term becomes inactive. */
          choose(checked: 'selected' | 'notSelected') {
            checked$.setValue(checked$.getValue() === checked ? undefined : checked);
            editor.change({ checked: checked$.getValue() });
          },
        });
      }),
    ),
  )

  .directive(
    'kelbroUiHierarchyFilter',
    inject(['$translate', 'connectTermEditor', 'tavrinLazyLoad'], ($translate, connectTermEditor, tavrinLazyLoad) =>
      editorDirective('/lazy-modules/tavrin.controls.filter/hierarchyFilter', (scope, attributes) => {
        const editor = connectTermEditor(scope, attributes);
        const hierarchyLevelOptions = levels.map((level) => ({
          level,
          name: level
            ? $translate.instant('CONTROLS.HIERARCHY.FILTER_LEVEL', { level })
            : $translate.instant('CONTROLS.HIERARCHY.FILTER_ROOT'),
        }));
        type Option = (typeof hierarchyLevelOptions)[number];
        const selectedHierarchyLevel$ = ObservableValue<Option | null>(
          hierarchyLevelOptions[Number(editor.filterTerm.level ?? -1)] ?? null,
        );

        function setHierarchyLevel(option: Option | null) {
          if (selectedHierarchyLevel$.getValue() === option) return;
          selectedHierarchyLevel$.setValue(option);
          editor.change({ level: option?.level });
        }

        const selectDialogTitle = $translate.instant('ELEMENTCATEGORIES.HIERARCHY');
        expose(editor, {
          selectDialogTitle,
          hierarchyLevelOptions,
          selectedHierarchyLevel$,
          setHierarchyLevel,
          isEmptyMode: () => isInModus(editor.filterTerm, filterTermModi.EMPTY),
          getLevelDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              title: selectDialogTitle,
              key: 'level',
              displayKey: 'name',
              options: hierarchyLevelOptions,
              initialOption: selectedHierarchyLevel$.getValue(),
              nullable: true,
            }),
        });
      }),
    ),
  )

  .directive(
    'kelbroUiDateFilter',
    inject(
      ['$translate', 'connectTermEditor', 'DateControlService', 'getDateFilterOptions', 'tavrinLazyLoad'],
      ($translate, connectTermEditor, DateControlService, getDateFilterOptions, tavrinLazyLoad) =>
        editorDirective('/lazy-modules/tavrin.controls.filter/dateFilter', (scope, attributes) => {
          const editor = connectTermEditor(scope, attributes);
          const { filterTerm } = editor;
          const dateFilterOptions = getDateFilterOptions();
          const selectedDateFilter$ = ObservableValue<DateFilterOption>(
            dateFilterOptions.find(({ dateType }) => dateType === (filterTerm.dateType ?? EVERYTIME)) ?? dateFilterOptions[0],
          );

          /** Creates the start or end of a custom period. */
          function makeBound(key: 'dateFrom' | 'dateTo') {
            const write = () => {
              const date = moment(filterTerm[key] ?? null);
              return date.isValid() ? date.format(DateControlService.getFormat('date')) : null;
            };
            const dateString$ = ObservableValue<string | null>(write());
            return {
              dateString$,
              getDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'SelectDayDialog',
                )({
                  title: $translate.instant('FILTERS.CUSTOM_DATE'),
                  date: filterTerm[key] ? moment(filterTerm[key]) : null,
                  showClearDate: true,
                }),
              edit({ date }: { date: ReturnType<typeof moment> | null }) {
                // a timestamp would be on another day for users in other time zones
                editor.change({ [key]: date && toDayString(date) });
                dateString$.setValue(write());
              },
            };
          }

          const selectDialogTitle = $translate.instant('ELEMENTCATEGORIES.DATE');
          expose(editor, {
            selectDialogTitle,
            dateFilterOptions,
            selectedDateFilter$,
            setDateFilterType(option: DateFilterOption | null) {
              if (!option || option.dateType === selectedDateFilter$.getValue().dateType) return;
              selectedDateFilter$.setValue(option);
              editor.change({ dateType: option.dateType });
            },
            getOptionDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'TavrinUiSelectDialog',
              )({
                title: selectDialogTitle,
                key: 'dateType',
                displayKey: 'name',
                groupBy: 'group',
                options: dateFilterOptions,
                initialOption: selectedDateFilter$.getValue(),
              }),
            customDateHandler: { dateType: CUSTOM, dateFrom: makeBound('dateFrom'), dateTo: makeBound('dateTo') },
          });
        }),
    ),
  )

  .directive(
    'kelbroUiCategoriesFilter',
    inject(['connectTermEditor'], (connectTermEditor) =>
      editorDirective('/lazy-modules/tavrin.controls.filter/categoriesFilter', (scope, attributes) => {
        const editor = connectTermEditor(scope, attributes);
        const readIds = () => (editor.filterTerm.filterCategories ?? []) as number[];
        const selectedCategoryIds$ = ObservableValue<number[]>(readIds());
        onScopeEnd(
          scope,
          editor.filter.onChange(() => selectedCategoryIds$.setValue(readIds())),
        );

        /** Removed categories are shown only while they are selected. */
        const availableCategories$ = computed(scope, [selectedCategoryIds$], (ids): PredefinedCategory[] => {
          const { elementData } = editor.filterTerm.element as { elementData?: { predefinedCategories?: PredefinedCategory[] } };
          return (elementData?.predefinedCategories ?? []).filter(({ id, deprecated_at }) => !deprecated_at || ids.includes(id as number));
        });
        const query$ = ObservableValue<string>('');
        const showAll$ = ObservableValue<boolean>(false);
        const matchingCategories$ = computed(scope, [availableCategories$, query$], (categories, query) =>
          categories.filter(({ name }) => isFoundBy(query, name)),
        );

        expose(editor, {
          defaultLimit,
          availableCategories$,
          query$,
          showAll$,
          matchingCategories$,
          selectedCategoryIds$,
          filteredCategories$: computed(scope, [matchingCategories$, showAll$], (categories, showAll) =>
            showAll ? categories : categories.slice(0, defaultLimit),
          ),
          isEmptyMode: () => isInModus(editor.filterTerm, filterTermModi.EMPTY),
          showMoreCategories: () => showAll$.setValue(true),
          showFewerCategories: () => showAll$.setValue(false),
          toggleFilteredCategory({ id }: { id: number }) {
            const ids = readIds();
            const filterCategories = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
            editor.change({ filterCategories });
            selectedCategoryIds$.setValue(filterCategories);
          },
        });
      }),
    ),
  );

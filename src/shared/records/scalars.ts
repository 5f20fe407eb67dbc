/** ISO 8601, UTC, milliseconds: "2024-03-05T08:00:00.000Z". Compared as text by the client. */
export type Stamp = string;
/** A day without time: "2024-03-05". */
export type Day = string;
/** Number, blank, unit in the singular: "3 day", "-1 hour". Units: minute hour day week month year. */
export type Duration = string;
/** Version-4 UUID. Where the client sends one with a new record, the server keeps it. */
export type Uuid = string;
/** 7 to 14 letters and digits, at least one letter; used in URLs. */
export type ShortId = string;
/** id, shortId or uuid of the same record. */
export type AllId = number | string;
/** Type id of an edition. */
export type AppType = 'fendra' | 'pemmo' | 'corvano' | 'murmo' | 'quillory' | 'quessa' | 'selvaro';
export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

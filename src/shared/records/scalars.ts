/** An ISO 8601 timestamp in UTC with milliseconds, for example "2024-03-05T08:00:00.000Z". The client compares timestamps as strings. */
export type Stamp = string;
/** A day without a time, for example "2024-03-05". */
export type Day = string;
/** A number, a space and a unit in the singular: "3 day", "-1 hour". The units are minute, hour, day, week, month and year. */
export type Duration = string;
/** A version 4 UUID. The client can choose the UUID of a new record. */
export type Uuid = string;
/** 7 to 14 letters and digits with at least one letter. Used in URLs. */
export type ShortId = string;
/** The id, shortId or uuid of a record. */
export type AllId = number | string;
/** The id of an edition. */
export type AppType = 'fendra' | 'pemmo' | 'corvano' | 'murmo' | 'quillory' | 'quessa' | 'selvaro';
export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

import items from "item-names";
import { currentLocale } from "./texts";

const names = new Map(items.map(([id, zh, en]) => [id, { "zh-CN": zh, "en-US": en }]));

/** Empty if it isn't known. */
export const itemName = (id: number | undefined) => names.get(id ?? 0)?.[currentLocale()] ?? "";

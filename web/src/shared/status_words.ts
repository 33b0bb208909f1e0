import * as texts from "./status_texts";
import { currentLocale, useTexts } from "./texts";

/** A status is worded in Chinese only. In English its colour has to say what it is about. */
export const ownStatusWords = (label?: string | null) => (currentLocale() === "zh-CN" && label) || "";

export const statusWords = (tone: keyof typeof texts.zh, label?: string | null) => ownStatusWords(label) || useTexts(texts)[tone];

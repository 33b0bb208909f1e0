// How the tools read their sources and write the documents.
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const pathOf = (name) => fileURLToPath(new URL(`../${name}`, import.meta.url));
export const readSource = (name) => readFileSync(pathOf(`sources/${name}.json`), "utf8");

export const digest = (text) => createHash("sha256").update(text).digest("hex");

export const lines = (table) =>
  `{\n${Object.entries(table).map(([key, value]) => `${JSON.stringify(key)}:${JSON.stringify(value)}`).join(",\n")}\n}`;

// One record a line: small changes stay small in the history.
export const written = (head, tables) => {
  const members = Object.entries(head).length ? [JSON.stringify(head).slice(1, -1)] : [];
  for (const [name, table] of Object.entries(tables)) members.push(`${JSON.stringify(name)}:${lines(table)}`);
  return `{${members.join(",\n")}}\n`;
};

// The table with each value made anew
export const mapped = (table, make) =>
  Object.fromEntries(Object.entries(table).map(([key, value]) => [key, make(value, key)]));

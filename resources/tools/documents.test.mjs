import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import test from "node:test";
import { pathOf, readSource } from "./documents.mjs";
import { allDocuments } from "./generate.mjs";

test("the documents are what their sources give", () => {
  for (const [path, text] of Object.entries(allDocuments(readSource)))
    assert.ok(text === readFileSync(pathOf(path), "utf8"), `${path} is old: run node resources/tools/generate.mjs`);
});

// Rules about builds. There are none yet: the documents only say of which version that holds, because every recording
// keeps them.
export const buildDocuments = (read) => {
  const { version } = JSON.parse(read("items"));
  const empty = (schemaVersion, versionKey) => `${JSON.stringify({ schemaVersion, [versionKey]: version })}\n`;
  return {
    "game/healing_profiles.json": empty("build_healing_profiles_v1", "sourceVersion"),
    "game/build_guide_rules.json": empty("build_guide_rules_v1", "mechanicsVersion"),
    "game/build_role_guides.json": empty("build_role_guides_v1", "mechanicsVersion"),
  };
};

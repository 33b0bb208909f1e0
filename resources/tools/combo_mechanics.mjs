// What champions have beyond the plain damage of their spells, and where abilities.json tells it, so that newer figures
// flow in. A record with its own damage takes the place of the plain one; others add to it. Numbers that stand here
// aren't in that source. Names of second forms: "QSpider".

// By level, for values that rise in steps
const steps = (values, levels) =>
  Array.from({ length: 18 }, (_, i) => values[levels.filter((level) => level <= i + 1).length - 1]);
const byUltimate = [1, 6, 11, 16];
const noDamage = (type) => ({ type, base: 0, ap: 0, totalAD: 0, bonusAD: 0 });
const nothing = { damage: undefined }; // by the cast alone
const formula = (members) => ({ base: 0, ap: 0, totalAD: 0, bonusAD: 0, ...members });

// Each part of one champion's spells as hit(), formula(), share() and so on of combo_profiles.mjs read it
export const mechanics = {
  Aatrox: ({ hit, share, ratio }) => ({
    P: { targetMaxHealthRatioByLevel: share("P.0", "targetMaxHp") },
    Q: { ...hit("Q.0"), recastStep: Number((ratio("Q.2", "Q.0") - 1).toFixed(6)), sweetSpotMultiplier: ratio("Q.1", "Q.0") },
    W: { ...hit("W.0"), followupSameDamage: true, firstStageOnly: true },
    R: { selfAttackDamageAmp: share("R.1", "ad") },
  }),
  Ahri: ({ hit, ratio }) => ({
    Q: {
      ...hit("Q.0"),
      returnSameDamageAsTrue: true,
      condition: "Q去程及回程均命中，回程按下一动作前结算",
      voiceCondition: "Q两段命中",
    },
    W: { ...hit("W.0"), subsequentFoxFireRatio: ratio("W.1", "W.0") },
    R: { ...hit("R.0"), recastLimit: 3 },
  }),
  Akali: ({ hit, formula: read }) => ({
    P: {
      baseByLevel: [35, 38, 41, 44, 47, 50, 53, 62, 71, 80, 89, 98, 107, 122, 137, 152, 167, 182],
      ratios: formula({ ap: 0.55, bonusAD: 0.6 }),
    },
    E: { ...hit("E.0"), secondDamage: read("E.1") },
    R: { ...hit("R.0"), secondDamage: read("R.1") },
  }),
  Anivia: ({ hit, formula: read, ratio }) => ({
    Q: { ...hit("Q.0"), explosionDamage: read("Q.1") },
    E: { ...hit("E.0"), chilledMultiplier: ratio("E.1", "E.0") },
    R: { ...hit("R.1", { times: 2 }), tickSeconds: 0.5, growthSeconds: 1.5, fullMultiplier: ratio("R.3", "R.1"), fullScenarioTicks: 6 },
  }),
  Aphelios: () => ({
    P: { markBase: 15, markBonusADRatio: 0.15 },
    Q: {
      damage: undefined,
      baseByLevel: steps([80, 95, 110, 125, 140, 155, 170], [1, 3, 5, 7, 9, 11, 13]),
      bonusADRatioByLevel: steps([0.42, 0.45, 0.48, 0.51, 0.54, 0.57, 0.6], [1, 3, 5, 7, 9, 11, 13]),
      apRatio: 1,
    },
    R: { damage: { type: "physical", base: [125, 175, 225], ap: 1, totalAD: 0, bonusAD: 0.2 } },
  }),
  Ashe: ({ share }) => ({ Q: { damage: undefined, attackTotalADRatio: share("Q.2", "ad") } }),
  Blitzcrank: ({ hit }) => ({ E: { ...hit("E.0"), bonusDamageOnAuto: true }, R: hit("R.1") }),
  Brand: ({ hit, share, ratio }) => ({
    P: {
      burnMaxHealthRatio: share("P.0", "targetMaxHp"),
      explosionBaseByLevel: share("P.1", "targetMaxHp"),
      explosionApRatio: share("P.1", "targetMaxHp/100 ap"),
    },
    W: { ...hit("W.0"), ablazeMultiplier: ratio("W.1", "W.0") },
    R: hit("R.0"),
  }),
  Briar: ({ hit }) => ({ E: { ...hit("E.3"), firstStageOnly: true } }),
  Caitlyn: ({ flat, share }) => ({
    P: { totalADRatioByLevel: steps([0.6, 0.7, 0.8], [1, 7, 13]), critRatio: 0.8, infinityEdgeMultiplier: 1.3 },
    W: { damage: undefined, headshotBase: flat("W.2"), headshotBonusADRatio: share("W.2", "bonusAd") },
  }),
  Camille: ({ hit, share }) => ({
    Q: { ...hit("Q.0"), requiresNextAuto: true, bonusDamageOnAuto: true, q2BonusMultiplier: 2, q2ConversionLevelPart: [0.4, 1.08] },
    W: {
      ...hit("W.0"),
      outerMaxHealthRatio: share("W.1", "targetMaxHp"),
      outerBonusADRatio: share("W.1", "targetMaxHp/100 bonusAd"),
    },
    E: { ...hit("E2.0"), castNumber: 2 },
    R: { damage: undefined, onAttackCurrentHealthRatio: share("R.1", "targetCurrentHp") },
  }),
  Chogath: ({ formula: read, share }) => ({
    E: {
      damage: undefined,
      onNextAttacks: 3,
      onAttackDamage: read("E.0"),
      targetMaxHealthRatio: share("E.0", "targetMaxHp"),
    },
  }),
  Darius: ({ hit, flat, share, ratio }) => ({
    P: { bleedBaseByLevel: flat("P.0"), bleedBonusADRatio: share("P.0", "bonusAd") },
    Q: hit("Q.0"),
    R: { ...hit("R.0"), perBleedStackBonus: ratio("R.1", "R.0"), conditionalHighMultiplier: ratio("R.2", "R.0") },
  }),
  Diana: ({ hit, flat, share }) => ({
    P: { baseByLevel: flat("P.1"), apRatio: share("P.1", "ap"), attackCount: 3 },
    W: { ...hit("W.1"), hitCount: 3 },
    R: hit("R.1"),
  }),
  DrMundo: ({ hit, flat }) => ({
    Q: { ...hit("Q.0"), minimumVariableDamage: flat("Q.1") },
    W: { ...hit("W.2"), castNumber: 2 },
  }),
  Ekko: ({ hit, formula: read, flat, share }) => ({
    P: { damageByLevel: flat("P.0"), abilityPowerRatio: share("P.0", "ap") },
    Q: { ...hit("Q.0"), returnDamage: read("Q.2") },
    W: { damage: undefined, onHitMissingHealthRatio: share("W.1", "targetMissingHp") },
  }),
  Elise: ({ hit, formula: read }) => ({ QSpider: hit("Q2.0"), PSpider: { damageR: read("P.0") } }),
  Evelynn: ({ hit, formula: read, healthFormula, share, ratio }) => ({
    Q: { ...hit("Q.0"), markDamage: read("Q.1"), markHits: 3, recastLimit: 4 },
    W: { damage: undefined, magicResistReduction: share("W.1", "percent") },
    E: { ...hit("E.0"), empoweredDamage: read("E2.0"), empoweredTargetMaxHealthRatio: healthFormula("E2.0") },
    R: { ...hit("R.0"), conditionalHighMultiplier: ratio("R.1", "R.0") },
  }),
  Ezreal: ({ hit, formula: read }) => ({ W: { damage: undefined, markDamage: read("W.0") }, R: hit("R.0") }),
  Fiora: ({ share }) => ({
    E: { damage: undefined, secondAttackFactor: share("E.1", "percent") },
    R: {
      damage: undefined,
      vitalMaxHealthBase: share("P.0", "targetMaxHp"),
      vitalBonusADRatio: share("P.0", "targetMaxHp/100 bonusAd"),
      maximumVitals: 4,
    },
  }),
  Fizz: ({ hit, formula: read, ratio }) => ({
    Q: { ...hit("Q.1"), magicDamage: read("Q.0") },
    W: {
      damage: undefined,
      bleedDamage: read("W.0"),
      onAttackDamage: read("W.2"),
      ongoingAttackDamage: read("W.3"),
    },
    R: { ...hit("R.0"), maxDistanceMultiplier: ratio("R.2", "R.0") },
  }),
  Gangplank: ({ hit }) => ({ R: { ...hit("R.0"), firstStageOnly: true } }),
  Garen: ({ hit, flat, share }) => ({
    Q: { ...hit("Q.1"), requiresNextAuto: true, bonusDamageOnAuto: true },
    E: {
      ...hit("E.0"),
      spins: 7,
      attackSpeedPerSpin: 0.25,
      baseAttackSpeed: 0.625,
      nearestEnemyBonus: 0.25,
      critModifier: 0.6,
      spinsToShred: 6,
      armorReduction: share("E.2", "percent"),
    },
    R: {
      damage: { ...hit("R.0", { onlyOwn: true }).damage, base: [...flat("R.0").slice(0, 2), 275] },
      missingHealthRatio: share("R.0", "targetMissingHp"),
    },
  }),
  Gnar: ({ hit, share, ratio }) => ({
    Q: hit("Q2.0"),
    W: hit("W2.0"),
    E: { ...hit("E2.0", { onlyOwn: true }), selfMaxHealthRatio: share("E2.0", "maxHp") },
    R: { ...hit("R.1"), wallMultiplier: ratio("R.3", "R.1") },
  }),
  Graves: ({ hit, formula: read, share }) => ({
    P: { firstBulletTotalADRatioByLevel: share("P.0", "ad"), additionalBulletMultiplier: 0.333, bulletCount: 4 },
    Q: { ...hit("Q.0"), followupDamage: read("Q.1") },
  }),
  Gwen: ({ hit }) => ({ Q: hit("Q.4", { type: "magic" }), R: { ...hit("R.0"), firstStageOnly: true } }),
  Hecarim: ({ hit, formula: read, ratio }) => ({
    Q: { ...hit("Q.0"), maxStacks: 3, perStackRatio: formula({ base: 0.03, bonusAD: 0.0004 }) },
    W: { ...hit("W.1"), hitCount: 8 },
    E: { damage: undefined, onAttackDamage: read("E.0"), maxDistanceMultiplier: ratio("E.1", "E.0") },
  }),
  Hwei: ({ hit }) => ({ R: hit("R.3", { onlyOwn: true }) }),
  Illaoi: ({ flat, share }) => ({
    Q: {
      damage: noDamage("physical"),
      slamBaseByLevel: flat("P.0"),
      slamTotalADRatio: share("P.0", "ad"),
      slamAPRatio: share("P.0", "ap"),
      slamAmp: share("Q.0", "percent"),
    },
    W: {
      damage: noDamage("physical"),
      requiresNextAuto: true,
      bonusDamageOnAuto: true,
      minimum: flat("W.1"),
      targetMaxHealthRatio: share("W.0", "targetMaxHp"),
      targetMaxHealthTotalADRatio: share("W.0", "targetMaxHp/100 ad"),
    },
  }),
  Irelia: ({ hit, formula: read }) => ({
    W: { ...hit("W.0"), chargedDamage: read("W.1") },
    E: { castNumber: 2 },
  }),
  JarvanIV: ({ share }) => ({
    P: { currentHealthRatio: share("P.0", "targetCurrentHp") },
    Q: { armorReduction: share("Q.1", "targetArmor") },
    E: { permanentAttackSpeed: share("E.0", "percent") },
  }),
  Jax: ({ hit, formula: read, share }) => ({
    W: hit("W.0"),
    E: {
      ...hit("E.0", { onlyOwn: true }),
      targetMaxHealthRatio: [1, 2, 3, 4, 5].map(() => share("E.0", "targetMaxHp")),
      maxDodges: 5,
      dodgeMultiplierPerAttack: 0.2,
    },
    R: { ...hit("R.1"), passiveDamage: read("R.0") },
  }),
  Jayce: ({ hit, share, ratio }) => ({
    Q: nothing,
    W: nothing,
    E: nothing,
    QHammer: hit("Q.0"),
    WHammer: { ...hit("W.2"), baseTicks: 2, fullTicks: 4, auraSeconds: 4 },
    EHammer: { ...hit("E.0", { onlyOwn: true }), targetMaxHealthRatio: share("E.0", "targetMaxHp") },
    QCannon: { ...hit("Q2.0"), gateMultiplier: ratio("Q2.1", "Q2.0") },
    WCannon: { attackFactors: share("W2.0", "ad") },
    R: {
      hammerOnHitLevelPart: steps([25, 60, 95, 130], byUltimate),
      hammerOnHitBonusADRatio: 0.3,
      cannonShredLevelPart: steps([0.2, 0.25, 0.3, 0.35], byUltimate),
    },
  }),
  Jhin: ({ hit }) => ({ R: { ...hit("R.0"), missingHealthScale: 3, lastShotMultiplier: 2, firstStageOnly: true } }),
  Jinx: ({ hit, formula: read }) => ({
    Q: { damage: undefined, rocketBonusRatio: 0.1 },
    R: { ...hit("R.1"), maximumTravelDamage: read("R.0") },
  }),
  Kaisa: ({ hit, ratio }) => ({
    P: {
      baseByLevel: [4, 30],
      perStackByLevel: [1, 8],
      apRatio: 0.12,
      perStackApRatio: 0.03,
      missingHealthRatio: 0.15,
      missingHealthAPRatio: 0.0006,
    },
    Q: { ...hit("Q.0"), extraHitRatio: ratio("Q.1", "Q.0"), normalMissiles: 6, evolvedMissiles: 12 },
  }),
  Karma: ({ hit, formula: read }) => ({
    W: hit("W.0"),
    R: { impactDamage: read("Q2.0"), fieldDamage: read("Q2.2") },
  }),
  Kassadin: ({ hit, formula: read, share }) => ({
    W: { damage: undefined, onAttackDamage: read("W.0"), passiveAttackDamage: read("W.3") },
    R: {
      ...hit("R.0", { onlyOwn: true }),
      baseMaxManaRatio: share("R.0", "maxMana"),
      perStackDamage: read("R.1"),
      perStackMaxManaRatio: share("R.1", "maxMana"),
    },
  }),
  Katarina: ({ hit, flat, share }) => ({
    P: {
      baseByLevel: flat("P.0"),
      apRatiosByLevel: steps(share("P.0", "ap"), byUltimate),
      bonusADRatio: share("P.0", "bonusAd"),
    },
    R: { ...hit("R.2"), hitCount: 15 },
  }),
  Kayn: ({ hit, share }) => ({
    Q: {
      ...hit("Q.0"),
      hitCount: 2,
      darkinTotalADRatio: 0.65,
      darkinTargetMaxHealthBase: 0.06,
      darkinTargetMaxHealthBonusADRatio: 0.00035,
    },
    R: {
      ...hit("R.0"),
      darkinTargetMaxHealthBase: share("R.1", "targetMaxHp"),
      darkinTargetMaxHealthBonusADRatio: share("R.1", "targetMaxHp/100 bonusAd"),
    },
  }),
  Kennen: ({ hit, formula: read }) => ({
    W: { ...hit("W.1"), passiveAttackDamage: read("W.0") },
    R: { ...hit("R.1"), hitCount: 6, perHitAmplification: 0.1 },
  }),
  Khazix: ({ hit }) => ({
    P: { baseByLevel: [22, 141], ratios: formula({ bonusAD: 0.5 }) },
    Q: { damage: { ...hit("Q.0").damage, bonusAD: 1.05 }, isolationMultiplier: 2.1 },
  }),
  Kindred: ({ formula: read, share }) => ({
    W: { damage: undefined, biteDamage: read("W.0"), currentHealthRatio: share("W.0", "targetCurrentHp") },
    E: {
      damage: undefined,
      biteDamage: read("E.0"),
      missingHealthRatio: share("E.0", "targetMissingHp"),
      attacksToProc: 3,
    },
  }),
  Leblanc: ({ hit, formula: read }) => ({
    Q: { ...hit("Q.0"), markDamage: read("Q.0") },
    E: { ...hit("E.0"), delayedDamage: read("E.1") },
    R: {
      damage: undefined,
      qDamage: read("R.0"),
      qMarkDamage: read("R.1"),
      wDamage: { ...read("R.3"), ap: 0.9 },
      eDamage: read("R.4"),
      eDelayedDamage: read("R.5"),
    },
  }),
  LeeSin: ({ hit, formula: read }) => ({
    Q: { ...hit("Q.0"), recastDamage: read("Q2.0"), recastMissingHealthScale: 1 },
    R: hit("R.0"),
  }),
  Lillia: ({ hit, formula: read, share, ratio }) => ({
    P: {
      baseMaxHealthRatio: share("P.0", "targetMaxHp"),
      apMaxHealthRatio: share("P.0", "targetMaxHp/100 ap"),
      hitCount: 6,
    },
    Q: { ...hit("Q.2"), edgeTrueDamage: read("Q.2") },
    W: { ...hit("W.0"), centerMultiplier: ratio("W.1", "W.0") },
  }),
  Lucian: ({ hit }) => ({
    P: { totalADRatioByLevel: steps([0.5, 0.55, 0.6], [1, 7, 13]) },
    R: { ...hit("R.0"), firstStageOnly: true },
  }),
  Lulu: ({ hit }) => ({ P: { boltBaseByLevel: [5, 39], boltApRatio: 0.05 }, Q: hit("Q.0") }),
  Lux: ({ flat, share }) => ({ P: { damageByLevel: flat("P.0"), abilityPowerRatio: share("P.0", "ap") } }),
  Malzahar: ({ hit }) => ({ R: { ...hit("R.0"), targetMaxHealthRatio: hit("R.2").targetMaxHealthRatio } }),
  Maokai: ({ hit }) => ({ E: { ...hit("E.0"), firstStageOnly: true } }),
  MasterYi: ({ hit, formula: read, ratio }) => ({
    P: { attackCount: 4, extraAttackTotalADRatio: 0.5 },
    Q: { ...hit("Q.0"), hitCount: 4, subsequentMultiplier: ratio("Q.1", "Q.0") },
    E: { damage: undefined, onAttackDamage: read("E.0") },
  }),
  MissFortune: ({ hit }) => ({ R: { ...hit("R.3"), firstStageOnly: true } }),
  MonkeyKing: ({ hit, share }) => ({
    Q: { armorReduction: share("Q.2", "targetArmor") },
    R: { ...hit("R.0", { times: 4 }), hitCount: 8, tickSeconds: 0.25 },
  }),
  Mordekaiser: ({ hit, flat, share }) => ({
    P: { autoApRatio: share("P.0", "ap") },
    Q: {
      damage: { ...noDamage("magic"), base: [80, 115, 150, 185, 220], ap: share("Q.0", "ap") },
      levelBonusFrom: 10,
      levelBonusPerLevel: 7,
      isolatedMultiplier: share("Q.1", "percent").map((more) => Number((1 + more).toFixed(6))),
    },
  }),
  Morgana: ({ hit }) => ({
    W: { ...hit("W.0", { times: 2 }), hitCount: 10, tickSeconds: 0.5, missingHealthScale: 1 },
    R: hit("R.0"),
  }),
  Naafiri: ({ hit, formula: read, share }) => ({
    Q: { ...hit("Q.0"), bleedDamage: read("Q.2"), secondMinimumDamage: read("Q.4"), recastLimit: 2 },
    W: { damage: undefined, selfTotalADRatio: share("W.1", "ad") },
    E: { ...hit("E.0"), followupDamage: read("E.1") },
    R: hit("R.0"),
  }),
  Nasus: ({ hit, flat, share }) => ({
    Q: { ...hit("Q.0", { onlyOwn: true }), requiresNextAuto: true, bonusDamageOnAuto: true, firstStageOnly: true },
    E: {
      ...hit("E.0"),
      dotBasePerSecond: flat("E.1"),
      dotAPPerSecond: share("E.1", "ap"),
      dotSeconds: 5,
      armorShred: share("E.3", "targetArmor"),
    },
    R: {
      damage: noDamage("magic"),
      maxHealthRatioPerSecond: share("R.3", "targetMaxHp").map((tick) => 2 * tick),
      maxHealthAPRatioPerSecond: 2 * share("R.3", "targetMaxHp/100 ap"),
      tickSeconds: 0.5,
      assumedTicks: 4,
    },
  }),
  Nautilus: ({ hit, formula: read, flat }) => ({
    P: { bonusPhysicalByLevel: flat("P.0") },
    W: { damage: undefined, onAttackDamage: read("W.1") },
    E: hit("E.0"),
    R: hit("R.2"),
  }),
  Neeko: ({ hit, formula: read }) => ({
    Q: { ...hit("Q.0"), extraBloomDamage: read("Q.1"), extraBlooms: 2 },
    W: hit("W.0"),
  }),
  Nidalee: ({ hit, ratio }) => ({
    Q: { ...hit("Q.0"), maxMultiplier: ratio("Q.1", "Q.0") },
    W: { ...hit("W.0"), ticks: 4 },
    QCougar: { ...hit("Q2.0"), requiresNextAuto: true, bonusDamageOnAuto: true },
    WCougar: hit("W2.1"),
    ECougar: hit("E2.0"),
  }),
  Nilah: ({ hit }) => ({ R: hit("R.3") }),
  Nocturne: ({ flat, share }) => ({
    P: { totalADRatio: share("P.0", "ad") },
    Q: { trailBonusAD: flat("Q.1") },
  }),
  Orianna: ({ hit, flat, share }) => ({
    P: { baseByLevel: flat("P.0"), apRatio: share("P.0", "ap"), perStackMultiplier: 0.2, maximumStacks: 2 },
    E: hit("E.1"),
  }),
  Pantheon: ({ hit, formula: read, flat, share, ratio }) => ({
    Q: {
      ...hit("Q.4"),
      executeThreshold: 0.2,
      executeDamage: read("Q.5"),
      empoweredBaseByLevel: flat("Q.6"),
      empoweredBonusADRatio: share("Q.6", "bonusAd"),
      spearDamage: read("R.3"),
    },
    W: {
      damage: noDamage("physical"),
      targetMaxHealthRatio: share("W.0", "targetMaxHp"),
      apRatio: share("W.0", "targetMaxHp/100 ap"),
      bonusHealthRatio: share("W.0", "targetMaxHp/100 bonusHp"),
      strikesExtraRatioByLevel: [0.2, 0.65],
    },
    // Its thrusts last for a second and a half.
    E: { ...hit("E.1", { times: 12 }), slamDamage: read("E.0") },
    R: { ...hit("R.1"), edgeMultiplier: ratio("R.2", "R.1") },
  }),
  Poppy: ({ hit }) => ({ E: { ...hit("E.0"), firstStageOnly: true } }),
  Pyke: ({ flat, share }) => ({
    P: { thresholdLevelPart: flat("R.0"), thresholdBonusADRatio: share("R.0", "bonusAd"), thresholdLethalityRatio: 1.5 },
    R: { damage: noDamage("physical"), nonExecuteRatio: 0.5 },
  }),
  Qiyana: ({ formula: read, flat, share }) => ({
    P: { baseByLevel: flat("P.0"), bonusADRatio: share("P.0", "bonusAd"), apRatio: share("P.0", "ap") },
    W: { damage: undefined, onHitDamage: read("W.1") },
  }),
  Quinn: ({ flat, share }) => ({
    P: { baseByLevel: flat("P.0"), totalADRatioByLevel: share("P.0", "ad") },
    R: nothing,
  }),
  Rengar: ({ hit }) => ({ Q: hit("Q.0"), W: hit("W.0"), E: hit("E.0"), R: hit("R.3") }),
  Riven: ({ hit, formula: read, share }) => ({
    P: { totalADRatioByLevel: share("P.0", "ad") },
    Q: hit("Q.0"),
    R: {
      ...hit("R2.0"),
      selfAttackDamageAmp: share("R.0", "ad"),
      maxDamage: read("R2.1"),
      missingHealthForMax: 0.75,
    },
  }),
  Rumble: ({ hit }) => ({ E: { ...hit("E.0"), firstStageOnly: true } }),
  Sett: ({ hit, flat, share }) => ({
    P: { rightBaseByLevel: flat("P.1"), rightBonusADRatio: share("P.1", "bonusAd") },
    Q: {
      damage: undefined,
      bonusBase: flat("Q.0"),
      targetMaxHealthBase: share("Q.0", "targetMaxHp"),
      targetMaxHealthADRatio: share("Q.0", "targetMaxHp/100 ad"),
    },
    W: {
      ...hit("W.0", { type: "physical", onlyOwn: true }),
      gritSelfMaxHealthRatio: 0.5,
      gritDamageBase: share("W.0", "grit"),
      gritBonusADRatio: share("W.0", "grit/100 bonusAd"),
    },
    R: { ...hit("R.0", { onlyOwn: true }), targetBonusHealthRatio: share("R.0", "targetBonusHp") },
  }),
  Swain: ({ hit, formula: read, ratio }) => ({
    Q: { ...hit("Q.0"), boltCount: 5, extraBoltRatio: ratio("Q.1", "Q.0") },
    R: { ...hit("R.0", { times: 2 }), tickSeconds: 0.5, assumedTicks: 4, demonflareDamage: read("R2.0") },
  }),
  Sylas: ({ hit, formula: read, share }) => ({
    P: { totalADRatio: share("P.1", "ad"), apRatio: share("P.1", "ap") },
    Q: { ...hit("Q.0"), followupDamage: read("Q.2") },
    E: { ...hit("E2.0"), castNumber: 2 },
  }),
  Syndra: ({ hit }) => ({
    W: { ...hit("W.0"), castNumber: 2 },
    R: { ...hit("R.1"), minSpheres: 3, maxSpheres: 7 },
  }),
  Talon: ({ hit, flat, share }) => ({
    P: { baseByLevel: flat("P.0"), ratios: formula({ bonusAD: share("P.0", "bonusAd") }) },
    Q: { ...hit("Q.0"), closeMultiplier: 1.5 },
    R: hit("R.0"),
  }),
  Thresh: ({ hit, share }) => ({ E: { ...hit("E.2"), passiveFullChargeADRatio: share("E.1", "ad") } }),
  TwistedFate: ({ formula: read }) => ({
    W: { damage: undefined, cards: { blue: read("W.0"), red: read("W.2"), gold: read("W.4") } },
    E: { damage: undefined, attackCount: 4, passiveDamage: read("E.1") },
  }),
  Udyr: ({ hit }) => ({ Q: { ...hit("Q.0"), requiresNextAuto: true, bonusDamageOnAuto: true, firstStageOnly: true } }),
  Urgot: ({ hit, share }) => ({
    P: { targetMaxHealthLevelPart: share("P.0", "targetMaxHp"), totalADLevelPart: share("P.0", "ad") },
    W: { ...hit("W.0"), baseShots: 3, fullShots: 12 },
    R: { ...hit("R.0"), executeHealthRatio: share("R.1", "targetMaxHp") },
  }),
  Vayne: ({ hit, flat, share, ratio }) => ({
    W: {
      damage: undefined,
      silverBoltsMaxHealthRatio: share("W.0", "targetMaxHp"),
      silverBoltsMinimum: flat("W.1"),
    },
    E: { ...hit("E.0"), wallBonusMultiplier: ratio("E.1", "E.0") },
    R: { selfAttackDamageBonus: flat("R.1") },
  }),
  Veigar: ({ hit, ratio }) => ({ R: { ...hit("R.0"), conditionalHighMultiplier: ratio("R.1", "R.0") } }),
  Velkoz: ({ hit }) => ({ R: hit("R.1", { type: "magic" }) }),
  Vex: ({ hit, formula: read, flat, share }) => ({
    P: { baseByLevel: flat("P.0"), apRatio: share("P.0", "ap") },
    R: { ...hit("R.0"), recastDamage: read("R.1") },
  }),
  Vi: ({ hit, ratio, share }) => ({
    Q: { ...hit("Q.0"), chargeMultiplier: ratio("Q.1", "Q.0") },
    W: {
      damage: undefined,
      maxHealthPercent: share("W.0", "targetMaxHp").map((part) => Number((100 * part).toFixed(6))),
      bonusADCoefficient: 0.035,
      armorReduction: share("W.2", "percent"),
    },
  }),
  Viego: ({ hit, formula: read, share }) => ({
    Q: {
      ...hit("Q.2"),
      critChanceAmp: 1,
      currentHealthOnAttack: share("Q.0", "targetCurrentHp"),
      secondAttackDamage: read("Q.4"),
    },
    R: { ...hit("R.0"), damage: { ...noDamage("physical"), totalAD: 1.2 }, critChanceAmp: 1 },
  }),
  Viktor: ({ hit, formula: read }) => ({
    Q: { ...hit("Q.0"), attackDamage: read("Q.1") },
    E: { ...hit("E.0"), aftershockDamage: read("E.1") },
    R: { ...hit("R.0"), maxTicks: 6, tickDamage: read("R.1") },
  }),
  Vladimir: ({ hit, formula: read, share, ratio }) => ({
    Q: { ...hit("Q.0"), empoweredMultiplier: ratio("Q.2", "Q.0") },
    W: { ...hit("W.1", { onlyOwn: true }), bonusHealthRatio: share("W.1", "bonusHp") },
    E: {
      ...hit("E.0", { onlyOwn: true }),
      selfMaxHealthRatio: share("E.0", "maxHp"),
      chargedDamage: read("E.1"),
      chargedSelfMaxHealthRatio: share("E.1", "maxHp"),
    },
    R: { ...hit("R.0"), damageMultiplier: 1.1 },
  }),
  Warwick: ({ flat, share }) => ({
    P: { baseByLevel: flat("P.0"), bonusADRatio: share("P.0", "bonusAd"), abilityPowerRatio: share("P.0", "ap") },
    R: { hitCount: 3 },
  }),
  Xerath: ({ hit, formula: read, flat, ratio }) => ({
    W: { ...hit("W.0"), centerMultiplier: ratio("W.1", "W.0") },
    R: { ...hit("R.1"), maxShots: flat("R.0"), perChampionHitRamp: read("R.4") },
  }),
  XinZhao: ({ hit, formula: read }) => ({
    Q: { damage: undefined, bonusDamage: read("Q.0") },
    W: { ...hit("W.1"), followupDamage: read("W.2"), followupCritChanceAmp: 0.333 },
  }),
  Yasuo: ({ hit }) => ({ E: { ...hit("E.0"), firstStageOnly: true } }),
  Yone: ({ share }) => ({ E: { damage: undefined, returnDamageRatio: share("E.0", "damageDealt") } }),
  Yunara: ({ hit }) => ({ W: { ...hit("W.0"), firstStageOnly: true } }),
  Zac: ({ hit, ratio }) => ({ R: { ...hit("R.0"), hitCount: 4, subsequentMultiplier: ratio("R.1", "R.0") } }),
  Zed: ({ hit }) => ({
    P: { targetMaxHealthRatioByLevel: steps([0.05, 0.075, 0.1], [1, 7, 17]) },
    Q: { ...hit("Q.0"), shadowRatio: 0.6 },
    R: { damage: { ...noDamage("physical"), totalAD: 1 }, damageAmplification: [0.25, 0.4, 0.55] },
  }),
  Zoe: ({ hit, flat, share }) => ({
    P: { levelPart: flat("P.0"), apRatio: share("P.0", "ap") },
    Q: {
      damage: { ...noDamage("magic"), base: [50, 80, 110, 140, 170], ap: share("Q.0", "ap") },
      levelPart: flat("Q.0"),
      maxMultiplier: 2.5,
      castNumber: 2,
    },
    W: { ...hit("W.2"), missileCount: 3 },
    E: hit("E.0"),
  }),
  Zyra: () => ({ W: { seedCharges: 2 } }),
};

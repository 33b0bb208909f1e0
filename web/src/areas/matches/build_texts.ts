const zhChampion = "先在客户端里锁定英雄。";
const zhAccount = "客户端的账号读不到，请再试一次。";
const zhUnsure = "客户端的符文页读不到，没有改动。";
const enChampion = "Lock in your champion first.";
const enAccount = "The client's account can't be read. Please try again.";
const enUnsure = "The client's rune pages can't be read. Nothing was changed.";

export const zh = {
    title: "出装与符文",
    steps: { perks: "符文", itemSet: "出装", summonerSpells: "召唤师技能" },
    set: (...names: string[]) => `设置${names.join("、")}`,
    outcome: (step: string, what: string) => `${step}：${what}`,
    notChosen: "选定这个英雄后，可以一键设置。",
    done: "已设置。",
    refused: "客户端没有接受。",
    errors: {
        not_offered: "英雄的符文和出装需要 Tarnivel 在线服务。",
        missing_hero_or_role: "还不知道你的位置，没有可用的推荐。",
        ranked_build_not_found: "没有找到这个英雄的推荐。",
        lcu_not_connected: "客户端没有连接。",
        rune_page_missing_import_data: "推荐里没有完整的符文。",
        rune_page_account_unavailable: zhAccount,
        rune_page_ownership_unavailable: zhUnsure,
        rune_page_capacity_unavailable: zhUnsure,
        rune_page_limit_reached: "符文页已满，请先在客户端里删掉一页。",
        not_in_champ_select: "已经不在选人阶段。",
        summoner_spells_missing_ids: "推荐里没有召唤师技能。",
        item_build_missing_rows: "推荐里没有装备。",
        item_sets_unavailable: "客户端的装备方案读不到，没有改动。",
        item_set_limit_reached: "装备方案已满，请先在客户端里删掉一个。",
        item_set_verification_unavailable: "已发送，但无法确认客户端是否保存。",
        item_set_verification_failed: "客户端没有保存。",
        bp_config_identity_missing: zhChampion,
        bp_champ_select_unavailable: "已经不在选人阶段。",
        bp_champion_not_selected: zhChampion,
        bp_champion_mismatch: "你换了英雄，请再点一次。",
    } as Partial<Record<string, string>>,
};
export const en: typeof zh = {
    title: "Runes and items",
    steps: { perks: "Runes", itemSet: "Items", summonerSpells: "Summoner spells" },
    set: (...names) => `Set ${new Intl.ListFormat("en-GB").format(names.map((name) => name.toLowerCase()))}`,
    outcome: (step, what) => `${step}: ${what}`,
    notChosen: "Once you have picked this champion, one click sets it all.",
    done: "Done.",
    refused: "The client refused.",
    errors: {
        not_offered: "Runes and items for a champion need Tarnivel's online service.",
        missing_hero_or_role: "Your role isn't known yet, so there is no build to offer.",
        ranked_build_not_found: "No build was found for this champion.",
        lcu_not_connected: "The client isn't connected.",
        rune_page_missing_import_data: "The build has no complete page.",
        rune_page_account_unavailable: enAccount,
        rune_page_ownership_unavailable: enUnsure,
        rune_page_capacity_unavailable: enUnsure,
        rune_page_limit_reached: "No page is free. Delete one in the client first.",
        not_in_champ_select: "Champion select is over.",
        summoner_spells_missing_ids: "The build has none.",
        item_build_missing_rows: "The build has none.",
        item_sets_unavailable: "The client's sets can't be read. Nothing was changed.",
        item_set_limit_reached: "No set is free. Delete one in the client first.",
        item_set_verification_unavailable: "Sent, but the client doesn't tell whether it kept them.",
        item_set_verification_failed: "The client didn't keep them.",
        bp_config_identity_missing: enChampion,
        bp_champ_select_unavailable: "Champion select is over.",
        bp_champion_not_selected: enChampion,
        bp_champion_mismatch: "You have changed your champion. Please press again.",
    },
};

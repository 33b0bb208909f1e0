/*
 * Replaces what tells whose machine it is in a text: known folders by a name such as %APPDATA%,
 * account names by a fixed mark. The constructor, add_chosen and learn gather folders and names in
 * lower case, and hidden_in applies them, folders first. Names in the usual places for accounts
 * are found by pattern even if nobody has told them before, and known names are then looked for in
 * other paths too. Only what was gathered before a call to hidden_in counts for it.
 */
#include "services/diagnostics/player_folders.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/patterns.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "services/diagnostics/text_parts.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::string_view separators = "/\\", redacted = "[redacted]";

// Nothing but separators leaves an empty text: npos + 1 is 0. So "/" never becomes a folder to
// replace.
std::string_view without_last_separator(std::string_view folder) {
    folder = trim(folder);
    return folder.substr(0, folder.find_last_not_of(separators) + 1);
}

// Half the machines have an account of this name, and all texts have the word.
bool tells_nothing(std::string_view account) {
    // The list is in lower case, so the account has to be as well; add_account sees to that.
    return account.size() < 3 || one_of(account, {"root", "user", "users", "home", "admin", "guest", "player", "public",
                                                  "default", "media", "disk", "game", "games", "steam", "deck"});
}

// The account's name in paths such as /home/lena, /run/media/lena/disk and C:\Users\Lena Vogel\Videos. In a log's JSON
// each "\" is doubled.
Spans account_folders(std::string_view text) {
    static const Pattern whole(
        R"((?i)(?:/(?:run/|var/)?|\b[a-z]:[/\\]+(?:run[/\\]+)?|drive_[a-z]/)(?:home|media|users))"
        R"([/\\]+[^/\\\s"'<>|:,;=()\[\]{}]+)");
    Spans found;
    for (const std::string_view path : whole.find_all(text)) {
        // The name itself can't contain a separator, so it begins after the last one. In
        // "/home/someone/x" the path is "/home/someone" and the name spans 6 to 13.
        const std::size_t begin = std::size_t(path.data() - text.data()), name = path.find_last_of(separators) + 1;
        // A part of a longer path or address isn't where accounts are.
        const std::string_view before = text.substr(0, begin);
        const bool is_inside = !before.empty() && (is_word_byte(before.back()) ||
                                                   one_of(before.substr(before.size() - 1), {".", "%", "]", "/"}));
        if (is_inside && !before.ends_with("file://") && !ascii_lower(path).starts_with("drive_")) continue;
        std::size_t end = begin + path.size();
        // On Windows it may be of several words.
        const std::size_t next = text.find_first_of("/\\\"'<>|:\n", end);
        // The pattern stops at a space, so in C:\Users\Some One\Videos it ends after "Some". The
        // next mark is a backslash, which shows that the name goes on up to there; any other mark
        // leaves the end as it was.
        if (path.contains('\\') && next != text.npos && text[next] == '\\') end = next;
        found.push_back({begin + name, end});
    }
    return found;
}

bool is_alphanumeric(char c) { return is_ascii_letter(c) || is_ascii_digit(c); }

// Wherever a path has that name, alone or as in "backup-lena"
Spans mentions(std::string_view text, std::string_view plain, std::string_view account) {
    Spans found;
    for (std::size_t at = plain.find(account); at != plain.npos; at = plain.find(account, at + account.size())) {
        const std::size_t end = at + account.size();
        // Position 0 is ruled out first, since no separator can precede it and both at - 1 here
        // and the one below would wrap around.
        const bool is_part =
            at == 0 || is_alphanumeric(plain[at - 1]) || (end < plain.size() && is_alphanumeric(plain[end]));
        if (is_part) continue;
        // The nearest mark before the name must be a slash. In "/mnt/backup-someone" it is, but
        // after a quote, "=" or a line break the word isn't in a path.
        const std::size_t stop = text.find_last_of("/\\\"'=\n", at - 1);
        if (stop != text.npos && separators.contains(text[stop])) found.push_back({at, end});
    }
    return found;
}

}

PlayerFolders::PlayerFolders() {
    add(env_or("LOCALAPPDATA", ""), "%LOCALAPPDATA%");
    add(env_or("APPDATA", ""), "%APPDATA%");
    add(env_or("USERPROFILE", ""), "%USERPROFILE%");
    add(home_folder().string(), "%USERPROFILE%");
    add_account(account_name());
    add_account(home_folder().filename().string());
}

// Keeps only a view of the name, so it must be a text that outlives this object, such as a
// literal. If a form is already there, its first name stays.
void PlayerFolders::add(std::string_view folder, std::string_view name) {
    const std::string plain = ascii_lower(without_last_separator(folder));
    if (plain.empty()) return;
    // As it is, with slashes, and as JSON in a log has it
    for (const std::string& form : {plain, replace_all(plain, "\\", "/"), replace_all(plain, "\\", "\\\\")})
        if (std::ranges::find(folders_, form, [](const auto& each) { return each.first; }) == folders_.end())
            folders_.emplace_back(form, name);
    // Longest first, or the home folder would be replaced inside its own subfolders, and their
    // longer forms would no longer be found.
    std::ranges::stable_sort(folders_, std::greater{}, [](const auto& each) { return each.first.size(); });
}

void PlayerFolders::add_chosen(std::string_view folder) {
    const std::string_view path = without_last_separator(folder);
    const std::size_t last = path.find_last_of(separators);
    if (last != path.npos && last != 0) add(path, "%CHOSEN_FOLDER%");  // "/mnt" is everybody's
}

void PlayerFolders::add_account(std::string_view name) {
    std::string plain = ascii_lower(name);
    if (!tells_nothing(plain)) accounts_.insert(std::move(plain));
}

// Names found in one text are then hidden in all later ones, even where the path has another
// shape.
void PlayerFolders::learn(std::string_view text) {
    for (const Span& name : account_folders(text)) add_account(part_of(text, name));
}

// The names are searched for in the result of the folder step, not in the original text, because
// their places must fit the text that is cut up at the end.
std::string PlayerFolders::hidden_in(std::string_view text) const {
    CaselessText with_folders{std::string(text)};
    for (const auto& [folder, name] : folders_) with_folders.replace(folder, name, false);
    std::string result = with_folders.take();
    Spans names = account_folders(result);
    const std::string plain = ascii_lower(result);
    for (const std::string& account : accounts_)
        for (const Span& mention : mentions(result, plain, account)) names.push_back(mention);
    return replaced(result, std::move(names), redacted);
}

}

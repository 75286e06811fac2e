/*
 * Matches names and texts with what was typed, after folding both in the same way. The constructor
 * keeps the whole phrase and its words, with one bit for each word. InFile and InText try the
 * phrase first, then gather the bits of the words found and compare them with the full set.
 * WordsOfFile supplies the bits that InText accepts from the file around a text. Results for
 * folders are cached, and a shared buffer is overwritten by each folding, even in const methods.
 */
#include "mapindex/index/SoughtName.h"

#include "geocoding/index/SearchText.h"

namespace {

void Append(std::string& folded, DString text) {
    static const int page = DString().GetCodepage();
    if (text.GetCodepage() != page) text.ChangeCodepage(page);
    addressindex::AppendFolded(folded, text.View(), page);
}

}  // namespace

SoughtName::SoughtName(const char* typed, std::vector<DString> folders) : folders_(std::move(folders)) {
    constexpr std::string_view kBetweenWords = " \t,;";
    // As many as Words has bits; further words are ignored.
    constexpr size_t kMostWords = 64;
    DString text = typed;
    text.Saca_Espacios_AntesDespues();
    Append(phrase_, text);
    for (size_t at = 0; words_.size() < kMostWords;) {
        at = phrase_.find_first_not_of(kBetweenWords, at);
        if (at == phrase_.npos) break;
        const size_t end = std::min(phrase_.find_first_of(kBetweenWords, at), phrase_.size());
        // Two words give 1 | 2 = 3.
        all_ |= Words{1} << words_.size();
        words_.push_back(phrase_.substr(at, end - at));
        at = end;
    }
}

SoughtName::Match SoughtName::InFile(const TStringNomFitx& file, const DString& title) const {
    if (words_.empty()) return AsTyped;
    FoldNames(file, title);
    if (folded_.find(phrase_) != folded_.npos) return AsTyped;
    const Words inNames = WordsIn(folded_);
    // The folders are consulted only if the names lack a word.
    return inNames == all_ || (inNames | WordsOfFolder(file)) == all_ ? ByWords : No;
}

SoughtName::Words SoughtName::WordsOfFile(const TStringNomFitx& file) const {
    FoldNames(file, "");
    return WordsIn(folded_) | WordsOfFolder(file);
}

SoughtName::Match SoughtName::InText(const DString& text, Words ofFile) const {
    folded_.clear();
    Append(folded_, text);
    if (folded_.find(phrase_) != folded_.npos) return AsTyped;
    // A single word must match as the phrase. With several, the text itself must hold at least
    // one, or everything in a matching file would be found.
    const Words found = words_.size() > 1 ? WordsIn(folded_) : 0;
    return found && (found | ofFile) == all_ ? ByWords : No;
}

void SoughtName::FoldNames(const TStringNomFitx& file, const DString& title) const {
    folded_.clear();
    Append(folded_, file.nom_fitx_ext());
    // The line break keeps a phrase from matching across the end of the name and the start of the
    // title.
    if (title.strlen()) Append(folded_ += '\n', title);
}

SoughtName::Words SoughtName::WordsIn(const std::string& folded) const {
    Words found = 0;
    for (size_t i = 0; i < words_.size(); i++)
        if (folded.find(words_[i]) != folded.npos) found |= Words{1} << i;
    return found;
}

SoughtName::Words SoughtName::WordsOfFolder(const TStringNomFitx& file) const {
    const std::string_view path = file.View();
    const std::string_view folder = path.substr(0, path.rfind('/') + 1);
    const auto known = ofFolders_.find(folder);
    if (known != ofFolders_.end()) return known->second;
    Words found = 0;
    for (const DString& own : folders_)
        if (TStringNomFitx inside = DString(folder.data(), int(folder.size())); inside.Resta_Path(own)) {
            std::string names;
            Append(names, inside);
            found |= WordsIn(names);
        }
    return ofFolders_.emplace(folder, found).first->second;
}

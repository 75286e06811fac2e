/*
 * Keeps a text log of visits to geocaches in memory, as a map by code, and writes changes back.
 * Reads go through Lee_wpt, which has Refresh compare the file's stamp and parse the file anew if
 * that differs. A change starts with a Refresh, alters a copy of the visit and has Guarda_wpt
 * write the file; the map and the stamp follow once that has succeeded. Later lines of a code
 * override earlier ones.
 */
#include "waypoints/TGeocache_Visits.h"

#include "base/Platform.h"
#include "base/TCodePageHelper.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TGeocache_Visits geocache_visits;

namespace {

// These words stand in the file. kShownStates has the translated ones in the same order, so one
// index serves both.
constexpr std::string_view kStates[] = {"Found it", "Didn't find it", "Unattempted", "Needs maintenance"};
constexpr LanguageText kShownStates[] = {
    TIdiomaDefGPS::Balizas(913),  // "Found it"
    TIdiomaDefGPS::Balizas(914),  // "Didn't find it"
    TIdiomaDefGPS::Balizas(915),  // "Unattempted"
    TIdiomaDefGPS::Balizas(916),  // "Needs maintenance"
};
constexpr int kFound = 0, kNotFound = 1;
constexpr int kUtf16 = 1200, kEightBits = 1;
constexpr unsigned kLookEveryMs = 500;

// A status that is none of the four, such as the empty one of a geocache without a line, counts as
// kNotFound.
int StateNumber(std::string_view status) {
    const auto* state = std::ranges::find(kStates, status);
    return state == std::end(kStates) ? kNotFound : int(state - kStates);
}

// Without a file the two calls return fixed values, and the name is there in either case, so a
// stamp isn't empty. An empty stamp_ thus means that nothing was read yet.
std::string StampOf(const TStringNomFitx& file) {
    std::error_code missing;
    const auto size = std::filesystem::file_size(file.c_str(), missing);
    const auto time = std::filesystem::last_write_time(file.c_str(), missing).time_since_epoch().count();
    return file.c_str() + std::to_string(size) + std::to_string(time);
}

// Takes one line off the bytes. Ours are UTF-16; those of other programs may be plain.
std::string NextLine(std::string_view& bytes) {
    using namespace std::string_view_literals;
    for (const std::string_view mark : {"\xFF\xFE"sv, "\xEF\xBB\xBF"sv})
        if (bytes.starts_with(mark)) bytes.remove_prefix(mark.size());
    // Judged anew for each line by its second byte, which is 0 in UTF-16 for a first character
    // below 256. Lines of both sorts may therefore follow one another.
    const bool wide = bytes.size() > 1 && !bytes[1];
    const std::string_view lineEnd = wide ? "\n\0"sv : "\n"sv;
    // In UTF-16 the steps are two bytes, so a line end is found only where a character starts, not
    // across two of them.
    size_t length = 0;
    while (length < bytes.size() && !bytes.substr(length).starts_with(lineEnd)) length += lineEnd.size();
    const std::string_view line = bytes.substr(0, length);
    bytes.remove_prefix(std::min(bytes.size(), length + lineEnd.size()));
    return TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(line, wide ? kUtf16 : kEightBits), 0);
}

// False when there is a file that can't be read whole.
bool ReadBytes(const TStringNomFitx& name, std::string& bytes) {
    std::error_code missing;
    if (!std::filesystem::exists(name.c_str(), missing)) return true;
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return false;
    bytes.resize(size_t(file.FileSize64()));
    return file.ReadUpTo(bytes.data(), std::ssize(bytes)) == std::ssize(bytes);
}

}  // namespace

TStringNomFitx TGeocache_Visits::GetFileName() {
    TStringNomFitx name;
    name.Set_Path_y_Fitx(Config->GetDirWpts(), "geocache_visits.txt");
    return name;
}

// Splits at the first three commas, so the comment may hold commas itself: GC1,date,Found it,"a,
// b" gives a, b. A line with fewer commas is skipped.
void TGeocache_Visits::TakeLine(std::string_view line) {
    std::array<std::string_view, 3> words;
    for (std::string_view& word : words) {
        const size_t comma = line.find(',');
        if (comma == line.npos) return;
        word = line.substr(0, comma);
        line.remove_prefix(comma + 1);
    }
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.size() > 1 && line.starts_with('"') && line.ends_with('"'))
        line = line.substr(1, line.size() - 2);
    visits_[std::string(words[0])] = {std::string(words[1]), std::string(words[2]), std::string(line)};
}

void TGeocache_Visits::Refresh() {
    lookedAt_ = GetTickCountAdv();
    const std::string stamp = StampOf(GetFileName());
    if (stamp == stamp_) return;
    stamp_ = stamp;
    visits_.clear();
    // When the file is not as it was left here, its last line may be another one, so the next
    // change must be appended.
    lastWritten_.clear();
    std::string bytes;
    ReadBytes(GetFileName(), bytes);
    for (std::string_view rest = bytes; !rest.empty();) TakeLine(NextLine(rest));
}

// The reference points into visits_ and holds until a Refresh clears the map.
const TGeocache_Visits::Visit& TGeocache_Visits::Lee_wpt(const CDString& code) {
    static const Visit none;
    if (stamp_.empty() || GetTickCountAdv() - lookedAt_ > kLookEveryMs) Refresh();
    const auto found = visits_.find(code.c_str());
    return found == visits_.end() ? none : found->second;
}

bool TGeocache_Visits::IsFound(const CDString& code) { return Lee_wpt(code).status == kStates[kFound]; }

void TGeocache_Visits::Retorna_Val_Campo(const CDString& code, TEnumCampo field, TValCampo& value) {
    const Visit& visit = Lee_wpt(code);
    if (field == CAMPO_WaypointVisitDate) {
        value.texto = "";
        if (TTempsUTC time; Lee_Temps_GPX(visit.date.c_str(), time))
            TTempsLocal(time).A_str_dd_mm_aaaa(value.texto);
    }
    if (field == CAMPO_WaypointVisitComment) value.texto = visit.note.c_str();
    if (field != CAMPO_WaypointVisit) return;
    value.valor = StateNumber(visit.status);
    value.texto = kShownStates[StateNumber(visit.status)];
}

void TGeocache_Visits::GetListaStatus(VectorP<TValCampo>& choices) {
    for (int i = 0; i < std::ssize(kStates); i++) choices.Anyade(new TValCampo(i, kShownStates[i], nullptr));
}

bool TGeocache_Visits::Modifica_Campo(const CDString& code, TEnumCampo field, const TValCampo& value,
                                      DString& error) {
    if (!code.strlen()) return false;
    Refresh();
    Visit visit = Lee_wpt(code);
    if (field == CAMPO_WaypointVisit) {  // the file has it in English
        visit.status = value.texto.c_str();
        for (int i = 0; i < std::ssize(kStates); i++)
            if (value.texto == kShownStates[i]) visit.status = kStates[i];
    }
    if (field == CAMPO_WaypointVisitComment) visit.note = value.texto.c_str();
    // A line break in the comment would end its line in the file.
    std::ranges::replace_if(
        visit.note, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    if (visit.status.empty()) visit.status = kStates[kNotFound];
    TTemps now;
    now.Set_Ahora();
    visit.date = Set_Temps_GPX(now).c_str();
    if (!Guarda_wpt(code.c_str(), visit, error)) return false;
    visits_[code.c_str()] = visit;
    // Counts our own write as read. Otherwise the next Refresh would clear lastWritten_, and a
    // second change of this visit would add a line instead of replacing one.
    stamp_ = StampOf(GetFileName());
    return true;
}

bool TGeocache_Visits::Guarda_wpt(const std::string& code, const Visit& visit, DString& error) {
    constexpr int kSafely = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
    std::string bytes;
    if (!ReadBytes(GetFileName(), bytes))
        return TFicheroZKV::ComposeStringError(error, kSafely, GetFileName()), false;
    // With 200 bytes in the file, a first change to GC1 sets lastOffset_ to 200. The next one to
    // GC1 cuts the bytes back to 200 and puts the new line there, so a run of edits leaves one
    // line.
    if (std::exchange(lastWritten_, code) != code) lastOffset_ = std::ssize(bytes);
    const std::u16string line = TCodePageHelper::A_UTF16(
        code + "," + visit.date + "," + visit.status + ",\"" + visit.note + "\"\r\n", 0);
    bytes.resize(size_t(lastOffset_));
    bytes.append(reinterpret_cast<const char*>(line.data()), line.size() * sizeof line[0]);
    TFicheroZKV file;
    return file.Abre(GetFileName(), kSafely, &error) &&
           file.CierraEx(file.PonTokenBin(bytes.data(), std::ssize(bytes)), &error);
}

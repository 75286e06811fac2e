/*
 * Makes the values that a script owns, and reads and writes text files for it. Each new value goes
 * through OwnHandle, which gives it a number of its own, and lives as long as something shares it.
 * The file functions report a failure by false and a text in `error`.
 */
#include "view/script/ScriptValues.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "view/Messages.h"

HandlePtr OwnHandle(std::shared_ptr<TElementoGPS> element) {
    // The first handle gets 1073741824, the next 1073741825. Atomic, so that two threads making
    // handles don't get the same number.
    static std::atomic<ElementNumber> next = 1 << 30;  // beyond the numbers of the program's elements
    auto handle = std::make_shared<ElementHandle>();
    handle->own = std::move(element);
    handle->number = next++;
    return handle;
}

bool TVarVarno::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) {
    return WriteTextFile(file, text.View(), error);
}

bool TVarVarno::Incre_Extremos(TRectCoord& extent) {
    if (type == Coordinate) extent.Incrementa(coord);
    return type == Coordinate;
}

HandlePtr NewCoordinate(const TPuntoCoord& place) {
    const auto value = std::make_shared<TVarVarno>(TVarVarno::Coordinate);
    value->coord = place;
    return OwnHandle(value);
}

HandlePtr NewRectangle(const TRectIGd& rect) {
    const auto value = std::make_shared<TVarVarno>(TVarVarno::Rectangle);
    value->rect = rect;
    return OwnHandle(value);
}

TVarVarno& TVecVarno::Add(TVarVarno::Type type) {
    constexpr size_t kMostItems = 10'000'000;
    Verifica(items.size() < kMostItems, "Out of memory");
    const auto value = std::make_shared<TVarVarno>(type);
    items.push_back(OwnHandle(value));
    // The reference stays good when `items` grows, since the vector moves only the handles, not
    // the values.
    return *value;
}

void TVecVarno::Sort() {
    // Values without text, such as numbers, compare as empty: they gather at the front, in the
    // order they had.
    std::ranges::stable_sort(items, [](const HandlePtr& a, const HandlePtr& b) {
        return strcasecmp(a->own->StrForComparations(), b->own->StrForComparations()) < 0;
    });
}

bool WriteTextFile(const TStringNomFitx& name, std::string_view text, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error)) return false;
    file.PonTokenBin(text.data(), std::ssize(text));
    return file.CierraEx(true, &error);
}

bool ReadTextFile(const TStringNomFitx& name, DString& text, DString& error) {
    constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) ||
        file.FileSize64() > (long long)ScriptText::kLongest) {
        error = WithName(PtrIdiomaDef->DudazUZI[50], name);  // "File not found: %s"
        return false;
    }
    std::string bytes(size_t(file.FileSize64()), '\0');
    if (!bytes.empty() && !file.LeeTokenBin(bytes.data(), std::ssize(bytes))) {
        error = DString("Error reading ") << name;
        return false;
    }
    // Taken as a C string, so the text ends at the first zero byte. A mark at the start, three
    // bytes long, is skipped.
    text = bytes.c_str() + (bytes.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0);
    return true;
}

/*
 * Sorts, searches and exports the rows of a list bit by bit: the caller repeats Step until it
 * returns true. Sorting fetches keys in blocks, orders each block, and then merges neighbouring
 * runs until one spans all the rows. Searching and exporting walk the rows by their shown place,
 * and past the end of the given order they take the place itself as the index. Texts are brought
 * to a comparable form first, and a match can be traced back to the bytes of the original text.
 */
#include "frames/lists/ListJobs.h"

#include <algorithm>
#include <cmath>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"
#include "geo/math/Rounding.h"

namespace {

constexpr size_t kKeysAStep = 2048;
constexpr int kRowsAStep = 128;
constexpr double kLast = HUGE_VAL;

// In UTF-8 the bytes that continue a letter have the form 10xxxxxx; any other byte begins one.
bool BeginsALetter(char byte) { return (byte & 0xC0) != 0x80; }

// Capitals may take other bytes than their letters: the place in `text` of a place in its capitals.
int SamePlace(std::string_view capitals, int place, std::string_view text) {
    // Lost accents change the length too: "Albarracín" has 11 bytes and "ALBARRACIN" 10. Place 9,
    // the N, has nine letters before it; skipping nine in the text leads to byte 10, as the í
    // takes two. A place at the very end gives the size of the text.
    if (capitals.size() == text.size()) return place;
    auto letters = std::ranges::count_if(capitals.substr(0, size_t(place)), BeginsALetter);
    for (size_t i = 0; i < text.size(); i++)
        if (BeginsALetter(text[i]) && letters-- == 0) return int(i);
    return int(text.size());
}

}  // namespace

// ---- Sorting

ListSort::ListSort(const ListRows& rows, TEnumCampo field, int direction)
    : rows_(rows),
      field_(field),
      direction_(direction),
      numbers_(IsNumberField(field)),
      count_(size_t(rows.Count())),
      run_(kKeysAStep) {
    keys_.reserve(count_);
}

// Both orders end with the index, which is not multiplied by the direction; this keeps equal rows
// in their order when descending too.
template <class Work>
void ListSort::WithOrder(Work work) {
    if (numbers_)
        return work([](const Key& a, const Key& b) {
            return a.number != b.number ? a.number < b.number : a.index < b.index;
        });
    work([this](const Key& a, const Key& b) {
        if (a.number != b.number) return a.number < b.number;
        // `texts_` is looked up by row index and never reordered, while the keys move about.
        const int order = std::strcmp(texts_[size_t(a.index)], texts_[size_t(b.index)]) * direction_;
        return order ? order < 0 : a.index < b.index;
    });
}

// A field without a magnitude may have a number behind its text, as a duration has.
double ListSort::FetchText(int index) {
    TValCampo value;
    const bool known = rows_.Value(index, field_, value) && value.texto.strlen();
    // A text is added even when there is no value, or the later ones would no longer stand at
    // their row's index. Pictures are ordered by the name of their file without its extension.
    DString& text = texts_.emplace_back(IsPictureField(field_) ? TStringNomFitx(value.texto).nom_fitx_sinext()
                                                               : std::move(value.texto));
    text.A_Mayusculas();
    text.SimplificaAcentosEnyesEtc();
    return !known ? NAN : Magnitud_Campo(field_) == MAG_None ? value.valor : 0;
}

void ListSort::FetchKeys() {
    const size_t first = keys_.size(), end = std::min(first + kKeysAStep, count_);
    for (int index = int(first); index < int(end); index++) {
        const double number = numbers_ ? rows_.Number(index, field_).value_or(NAN) : FetchText(index);
        // The direction is applied before missing values become infinite, so they end up last both
        // ways: 5, none, 9 descending gives the keys -5, infinity, -9, and thus 9, 5, none. A NaN
        // left in would break the ordering that std::sort requires.
        keys_.push_back({std::isnan(number) ? kLast : number * direction_, index});
    }
    WithOrder([&](auto less) { std::sort(keys_.begin() + ptrdiff_t(first), keys_.end(), less); });
}

// Joins one pair of runs a call. With 5000 rows the runs are 2048, 2048 and 904: the first call
// joins two and, as the third has no partner, starts the next round with runs of 4096; the second
// call joins that with the 904. Places beyond the end are cut to `count_`.
void ListSort::Merge() {
    const auto at = [this](size_t place) { return keys_.begin() + ptrdiff_t(std::min(place, count_)); };
    WithOrder([&](auto less) {
        std::inplace_merge(at(merged_), at(merged_ + run_), at(merged_ + 2 * run_), less);
    });
    merged_ += 2 * run_;
    if (merged_ + run_ >= count_) merged_ = 0, run_ *= 2;
}

bool ListSort::Step() {
    // Merging must wait until all keys are there. Up to 2048 rows a single fetch is enough, and an
    // empty list merges nothing and is done at once.
    keys_.size() < count_ ? FetchKeys() : Merge();
    return keys_.size() == count_ && run_ >= count_;
}

double ListSort::Share() const {
    // Short lists are done in one step, and the formula fails for them: with 1024 rows it would
    // divide by log2(1), which is 0.
    if (count_ <= kKeysAStep) return 0;
    // Fetching makes up one half and the doublings of the run length the other. With 8192 rows,
    // all fetched and runs of 4096, that is (1 + 1/3) / 2, about 0.67.
    const double rounds = std::log2(double(run_) / kKeysAStep) / std::log2(2.0 * double(count_) / kKeysAStep);
    return (double(keys_.size()) / double(count_) + rounds) / 2;
}

std::vector<int> ListSort::Order() const {
    std::vector<int> order(keys_.size());
    std::ranges::transform(keys_, order.begin(), &Key::index);
    return order;
}

// ---- Finding

SoughtText::SoughtText(DString text, unsigned long long columns)
    : capitals_(std::move(text)), columns_(columns) {
    capitals_.A_Mayusculas();
    DString simple = capitals_;
    simple.SimplificaAcentosEnyesEtc();
    // The text counts as plain if removing accents changes nothing in it.
    plain_ = simple == capitals_;
}

// "albarracin" finds "Albarracín", but "peña" no "pena".
DString SoughtText::Comparable(DString text) const {
    text.A_Mayusculas();
    if (plain_) text.SimplificaAcentosEnyesEtc();
    return text;
}

bool SoughtText::FoundIn(const DString& text) const { return Comparable(text).strstr(capitals_) >= 0; }

std::pair<int, int> SoughtText::Span(const DString& text) const {
    const DString capitals = Comparable(text);
    const int start = Empty() ? -1 : capitals.strstr(capitals_);
    if (start < 0) return {-1, -1};
    // Start and end are traced back separately, as the match may have another length in the
    // original.
    return {SamePlace(capitals.View(), start, text.View()),
            SamePlace(capitals.View(), start + capitals_.strlen(), text.View())};
}

ListFind::ListFind(const ListRows& rows, const std::vector<int>& order,
                   const std::vector<TEnumCampo>& columns, const SoughtText& sought)
    : rows_(rows), order_(order), sought_(sought) {
    // An empty search is in no column, so it leaves no fields and finds nothing.
    for (size_t column = 0; column < columns.size(); column++)
        if (sought.InColumn(int(column))) fields_.push_back(columns[column]);
}

bool ListFind::Step() {
    // The count is asked again at each step, because rows may have come or gone since the last
    // one.
    const int count = rows_.Count();
    for (const int end = std::min(place_ + kRowsAStep, count); place_ < end; place_++) {
        const int index = size_t(place_) < order_.size() ? order_[size_t(place_)] : place_;
        const auto holdsIt = [&](TEnumCampo field) {
            return sought_.FoundIn(rows_.Text(index, field, true));
        };
        if (std::ranges::any_of(fields_, holdsIt)) found.push_back(index);
    }
    return place_ >= count;
}

// ---- Exporting

ListExport::ListExport(const ListRows& rows, std::vector<int> order, int count,
                       std::vector<TEnumCampo> columns, const TStringNomFitx& file, bool temporary)
    : file(file),
      rows_(rows),
      order_(std::move(order)),
      count_(count),
      columns_(std::move(columns)),
      page_("List", file, temporary) {
    for (const TEnumCampo field : columns_) {
        DString name;
        Nombre_Campo(field, name);
        page_.Anyade_Header(WithUnit(name, field), Espesor_Campo(field));
    }
}

// False only when a picture could not be added, with the reason in `error`. A colour whose text
// isn't a number is written as text or picture like the rest.
bool ListExport::WriteCell(int index, TEnumCampo field) {
    constexpr int kSymbolSide = 16, kHighestSymbol = 32;  // the signs of turns are large
    if (TValCampo colour;
        Magnitud_Campo(field) == MAG_Color && rows_.Value(index, field, colour) && colour.texto.is_numeric())
        return page_.AddColour(uint32_t(TruncInt64(colour.valor))), true;
    if (!IsPictureField(field)) return page_.Anyade_Item_Tabla(rows_.Text(index, field, true)), true;
    TValCampo value;
    rows_.Value(index, field, value);
    if (value.dib) return page_.Anyade_Imagen_Tabla(*value.dib, error, kHighestSymbol);
    page_.Anyade_Imagen_Tabla(value.texto, kSymbolSide, kSymbolSide);
    return true;
}

bool ListExport::Step() {
    for (const int end = std::min(row_ + kRowsAStep, count_); row_ < end && !page_.Failed(); row_++) {
        const int index = size_t(row_) < order_.size() ? order_[size_t(row_)] : row_;
        // Ends the job with `saved` still false and without calling Guarda, so nothing replaces
        // the old file.
        for (const TEnumCampo field : columns_)
            if (!WriteCell(index, field)) return true;
        page_.Fin_Linea();
    }
    if (row_ < count_ && !page_.Failed()) return false;
    page_.Termina_Fichero();
    saved = page_.Guarda(error);
    return true;
}

/*
 * Keeps eight values per setting and answers with the one for the profile in use. ProfileConfig
 * works out the place when one of the three choosing settings changes, so a read only picks an
 * element. Lines from the store go through Split into the values, and a change goes through Line
 * back into the store, with all eight written each time.
 */
#include "settings/ProfileSettings.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "files/ini/TConfiguracion.h"

static constexpr int kPlaceWithoutProfiles = 6;

void ProfileConfig::Join(TConfiguracion& store, const TintConfig& UseProfiles, const TintConfig& mode,
                         const TintConfigRtngMode& vehicle) {
    uses_ = &UseProfiles;
    vehicle_ = &vehicle;
    // Index 0 is for settings that differ by vehicle, index 1 for those with `same`. The lambda
    // holds `mode` by reference, so that setting must live as long as the store may call it.
    const auto compute = [this, &mode] {
        places_[0] = Place(mode, Vehicle(mode), false);
        places_[1] = Place(mode, 0, true);
    };
    // The vehicle is read at a place of its own, so that comes first.
    store.Listen(UseProfiles, compute);
    store.Listen(mode, compute);
    store.Listen(vehicle, compute);
}

// Mode 1 with vehicle 3 gives place 7, and with `same` it gives 4.
int ProfileConfig::Place(int mode, int vehicle, bool same) const {
    if (!uses_->GetValor()) return kPlaceWithoutProfiles;
    return std::clamp(mode, 0, 1) * 4 + (same ? 0 : std::clamp(vehicle, 0, 3));
}

// Names the mode outright and so doesn't go through places_, which are only being computed when
// this is asked.
int ProfileConfig::Vehicle(int mode) const { return vehicle_->GetValor(mode, 0); }

// The values of a line. Eight separators or more tell each one's place; else empty ones don't count, and the
// first one stands for those that are missing.
static std::vector<std::string_view> Split(std::string_view line, char separator) {
    // "a||b" has two separators, so the gap is dropped and the result is a, b and six more a. A
    // line from Line() has eight, so its empty values keep their places.
    std::vector<std::string_view> v;
    const bool complete = std::ranges::count(line, separator) >= ProfileConfig::kNum;
    while (!line.empty() && v.size() < ProfileConfig::kNum) {
        const size_t end = std::min(line.find(separator), line.size());
        if (end || complete) v.push_back(line.substr(0, end));
        line.remove_prefix(std::min(end + 1, line.size()));
    }
    v.resize(ProfileConfig::kNum, v.empty() ? "" : v.front());
    return v;
}

template <class T>
TnumConfigRtng<T>::TnumConfigRtng(ProfileConfig& profile, const char* sec, const char* key,
                                  TConfiguracion& store, const char* fallback, bool same)
    : TvarConfig(true, sec, key, store), profile_(profile), same_(same), default_(fallback) {
    Split(fallback);
}

template <class T>
static T NumberFrom(const char* text) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<T>(strtol(text, nullptr, 10));
    else
        return static_cast<T>(Datof(text));
}

template <class T>
void TnumConfigRtng<T>::Split(const char* line) {
    const auto values = ::Split(line, ',');
    // The pieces are views without a terminating zero, which the conversion needs; hence the copy.
    for (size_t i = 0; i < values.size(); ++i) values_[i] = NumberFrom<T>(std::string(values[i]).c_str());
}

template <class T>
DString TnumConfigRtng<T>::Line() const {
    DString t;
    t.SetPrecision_Floats(7);
    for (const auto& v : values_) t << v.load() << ',';
    return t;
}

// With `write` the text is one value for the profile in use and gets stored; otherwise it is a
// whole line, which is only taken over.
template <class T>
void TnumConfigRtng<T>::SetValorStr(const char* text, bool write) {
    if (write)
        Change(NumberFrom<T>(text));
    else
        Split(text);
}

template <class T>
void TnumConfigRtng<T>::GetValorStr(DString& text) {
    text = "";
    text.SetPrecision_Floats(7);
    text << GetValor();
}

template <class T>
void TnumConfigRtng<T>::ResetValor() {
    const ChangeScope change(*this);
    // Reads the stored line first, or the comparison would be with the defaults from the
    // constructor and nothing would be written.
    ReadVal2();
    const DString before = Line();
    Split(default_);
    if (Line() != before) Write(default_);
}

template <class T>
void TnumConfigRtng<T>::Change(T value) {
    ChangeAt(profile_.Place(same_), value);
}

template <class T>
void TnumConfigRtng<T>::SetValor(int mode, int vehicle, T value) {
    ChangeAt(profile_.Place(mode, vehicle, same_), value);
}

template <class T>
void TnumConfigRtng<T>::ChangeAt(int place, T value) {
    const ChangeScope change(*this);
    // Reading the value also loads a line not yet read, so the other seven places go back into the
    // file unharmed.
    const T before = Value(place);
    // Equal values aren't written again. A NaN compares as neither smaller nor larger, so it is
    // never stored.
    if (!(before < value) && !(value < before)) return;
    values_[place] = value;
    Write(Line());
}

// The bodies stand in this file, so a further number type needs its own line here.
template class TnumConfigRtng<int>;
template class TnumConfigRtng<float>;

TstringConfigRtng::TstringConfigRtng(ProfileConfig& profile, const char* sec, const char* key,
                                     TConfiguracion& store, const char* fallback, bool same)
    : TvarConfig(true, sec, key, store), profile_(profile), same_(same), default_(fallback) {
    Split(fallback);
}

void TstringConfigRtng::Split(const char* line) {
    const auto values = ::Split(line, '|');
    for (size_t i = 0; i < values.size(); ++i)
        values_[i].Set(values[i].data(), static_cast<int>(values[i].size()));
}

DString TstringConfigRtng::Line() const {
    DString t;
    for (const DString& v : values_) t << v << '|';
    return t;
}

// Copies the text within a ChangeScope, as SetValorStr also changes it within one.
DString TstringConfigRtng::d_str() const {
    const ChangeScope change(*this);
    return DString(c_str());
}

void TstringConfigRtng::SetValorStr(const char* text, bool write) {
    const ChangeScope change(*this);
    if (!write) return Split(text);
    DString fresh(text);
    // A "|" left in the text would be read back as the end of this value and shift the ones after
    // it.
    fresh.Sustituye('|', '/');
    DString& value = Value(profile_.Place(same_));
    if (value == fresh) return;
    value = fresh;
    Write(Line());
}

void TstringConfigRtng::ResetValor() {
    const ChangeScope change(*this);
    ReadVal2();
    const DString before = Line();
    Split(default_);
    if (Line() != before) Write(default_);
}

// With 20 stored, clearing 16 leaves 4. The assignment passes through Change, so a bit that
// already stands right causes no write.
void SetBitConfig(TintConfigRtng& v, int bit, int value) {
    v = value ? v.GetValor() | bit : v.GetValor() & ~bit;
}

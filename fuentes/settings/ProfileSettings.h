#pragma once
#include <array>
#include <atomic>

#include "files/ini/TvarConfig.h"

// Settings with a value for each navigation profile: a mode (0 off road, 1 on road) and a vehicle (0 to 3).
//
// They answer with the value of the profile in use and assign to it. In the file the eight values stand in
// one line, those of mode 0 first, each followed by "," (numbers) or "|" (texts). A line with fewer values
// gives its first one to the rest. Some settings are the same for every vehicle (`same`). Modes and vehicles
// out of range count as the nearest one.
//
// While the user has profiles switched off, all use the place of mode 1, vehicle 2.

class TintConfigRtngMode;

// The profile in use, as the place of its value among the eight.
class ProfileConfig {
public:
    static constexpr int kNum = 8;

    // The settings that choose it; it follows their changes.
    void Join(TConfiguracion& store, const TintConfig& UseProfiles, const TintConfig& mode,
              const TintConfigRtngMode& vehicle);

    int Place(bool same) const { return places_[same].load(std::memory_order_relaxed); }
    int Place(int mode, int vehicle, bool same) const;
    int Vehicle(int mode) const;

private:
    const TintConfig* uses_ = nullptr;
    const TintConfigRtngMode* vehicle_ = nullptr;
    std::atomic<int> places_[2] = {2, 0};  // what the defaults of the three settings choose
};

template <class T>
class TnumConfigRtng : public TvarConfig {
public:
    T GetValor() const { return Value(profile_.Place(same_)); }
    T GetValor(int mode) const { return GetValor(mode, profile_.Vehicle(mode)); }
    T GetValor(int mode, int vehicle) const { return Value(profile_.Place(mode, vehicle, same_)); }
    operator T() const { return GetValor(); }
    void SetValor(int mode, int vehicle, T value);

    void SetValorStr(const char* text, bool write) override;  // true: one value, for the profile in use
    void GetValorStr(DString& text) override;                 // that one
    void ResetValor() override;

protected:
    TnumConfigRtng(ProfileConfig& profile, const char* sec, const char* key, TConfiguracion& store,
                   const char* fallback, bool same);
    void Change(T value);

private:
    using Values = std::array<std::atomic<T>, ProfileConfig::kNum>;

    T Value(int place) const {
        if (IsUnread()) ReadVal2();
        return values_[place].load(std::memory_order_relaxed);
    }
    void ChangeAt(int place, T value);
    void Split(const char* line);
    DString Line() const;

    const ProfileConfig& profile_;
    const bool same_;
    const char* const default_;  // a literal
    Values values_{};
};

class TintConfigRtng : public TnumConfigRtng<int> {
public:
    TintConfigRtng(ProfileConfig& profile, const char* sec, const char* key, TConfiguracion& store,
                   const char* fallback, bool same = false)
        : TnumConfigRtng(profile, sec, key, store, fallback, same) {}
    TintConfigRtng& operator=(int value) { return Change(value), *this; }
};

class TfloatConfigRtng : public TnumConfigRtng<float> {
public:
    TfloatConfigRtng(ProfileConfig& profile, const char* sec, const char* key, TConfiguracion& store,
                     const char* fallback, bool same = false)
        : TnumConfigRtng(profile, sec, key, store, fallback, same) {}
    TfloatConfigRtng& operator=(float value) { return Change(value), *this; }
};

// The vehicle of each mode; part of the choice itself.
class TintConfigRtngMode : public TintConfigRtng {
public:
    TintConfigRtngMode(ProfileConfig& profile, const char* sec, const char* key, TConfiguracion& store,
                       const char* fallback)
        : TintConfigRtng(profile, sec, key, store, fallback, true) {}
    TintConfigRtngMode& operator=(int value) { return Change(value), *this; }
};

// A "|" in a text is stored as "/".
class TstringConfigRtng : public TvarConfig {
public:
    TstringConfigRtng(ProfileConfig& profile, const char* sec, const char* key, TConfiguracion& store,
                      const char* fallback, bool same = false);

    // Valid until the next change; other threads take `d_str()`.
    void GetValor(DString*& text) { text = &Value(profile_.Place(same_)); }
    void GetValor(DString*& text, int mode) { GetValor(text, mode, profile_.Vehicle(mode)); }
    void GetValor(DString*& text, int mode, int vehicle) {
        text = &Value(profile_.Place(mode, vehicle, same_));
    }
    const char* c_str() const { return Value(profile_.Place(same_)).c_str(); }
    operator const char*() const { return c_str(); }
    DString d_str() const;

    TstringConfigRtng& operator=(const char* text) { return SetValorStr(text, true), *this; }
    TstringConfigRtng& operator=(const DString& text) { return *this = text.c_str(); }
    TstringConfigRtng& operator=(const TstringConfig& text) { return *this = text.d_str(); }

    void SetValorStr(const char* text, bool write) override;
    void GetValorStr(DString& text) override { text = d_str(); }
    void ResetValor() override;

private:
    DString& Value(int place) const {
        if (IsUnread()) ReadVal2();
        return values_[place];
    }
    void Split(const char* line);
    DString Line() const;

    const ProfileConfig& profile_;
    const bool same_;
    const char* const default_;
    mutable std::array<DString, ProfileConfig::kNum> values_;
};

// Sets or clears one bit, given by its value (16), for the profile in use.
void SetBitConfig(TintConfigRtng& v, int bit, int value);

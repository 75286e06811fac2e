#pragma once
#include <atomic>
#include <concepts>

#include "base/DString.h"
#include "base/TTemps.h"

class TConfiguracion;

// Settings: objects that stand for one key of an ini file (TConfiguracion.h) and carry its default.
//
// A setting is read from the file at its first use and answers from memory from then on; assigning to it
// stores a changed value at once. `linked` false makes one that lives in memory only. Assigning one setting
// to another takes over the value, never the key.
//
// Any thread may read and assign. A text that another thread may change is taken by `d_str()`, which copies;
// pointers into it hold until the next change.
class TvarConfig {
public:
    TvarConfig(bool linked, const char* sec, const char* key, TConfiguracion& store);
    TvarConfig(const TvarConfig&) = delete;
    TvarConfig& operator=(const TvarConfig&) = delete;
    virtual ~TvarConfig();

    virtual void SetValorStr(const char* text, bool write);  // false: `text` comes from the file
    virtual void GetValorStr(DString& text);
    virtual void ResetValor() = 0;  // back to the default, in the file too
    virtual void ReInit();          // reads the file again at the next use
    void ReadVal2() const;          // makes sure that the value has been read

protected:
    friend class TConfiguracion;

    // Held around whatever changes a setting or copies a text. Once the last one of a thread ends, the file
    // is written if it is time.
    class ChangeScope {
    public:
        explicit ChangeScope(const TvarConfig& v);
        ChangeScope(const ChangeScope&) = delete;
        ChangeScope& operator=(const ChangeScope&) = delete;
        ~ChangeScope();

    private:
        TConfiguracion* store_;
    };

    void Write(const char* text);  // puts it under this setting's key
    bool IsUnread() const { return !WasRead.load(std::memory_order_acquire); }

    DString Sec, Key;
    TConfiguracion* Store;  // null: lives in memory only
    mutable std::atomic<bool> WasRead = false;

private:
    mutable bool reading_ = false;
    TvarConfig* twin_ = nullptr;  // the next one registered with the same names
};

// What the numbers have in common: a value that is read without a lock.
template <class T>
class TnumConfig : public TvarConfig {
public:
    T GetValor() const {
        if (IsUnread()) ReadVal2();
        return value_.load(std::memory_order_relaxed);
    }
    operator T() const { return GetValor(); }

    void SetValorStr(const char* text, bool write) override;
    void GetValorStr(DString& text) override;
    void ResetValor() override { Change(default_); }

protected:
    TnumConfig(bool linked, const char* sec, const char* key, TConfiguracion& store, T fallback)
        : TvarConfig(linked, sec, key, store), value_(fallback), default_(fallback) {}

    void Change(T value);                             // stores it when it is another one
    virtual T Limit(T value) const { return value; }  // what is to be stored for it
    virtual T FromText(const char* text) const = 0;
    virtual void ToText(T value, DString& text) const = 0;

private:
    std::atomic<T> value_;
    const T default_;
};

class TintConfig : public TnumConfig<int> {
public:
    TintConfig(bool linked, const char* sec, const char* key, TConfiguracion& store, int fallback = 0)
        : TnumConfig(linked, sec, key, store, fallback) {}
    TintConfig& operator=(int value) { return Change(value), *this; }
    TintConfig& operator=(const TintConfig& other) { return *this = other.GetValor(); }

protected:
    int FromText(const char* text) const override;
    void ToText(int value, DString& text) const override;
};

// Brings what is assigned, though not what is read, between `Min` and `Max`; both 0: no limit.
class TintConfigRange : public TintConfig {
public:
    int Min, Max;

    TintConfigRange(bool linked, const char* sec, const char* key, TConfiguracion& store, int fallback = 0,
                    int min = 0, int max = 0)
        : TintConfig(linked, sec, key, store, fallback), Min(min), Max(max) {}
    TintConfigRange& operator=(int value) { return Change(value), *this; }
    TintConfigRange& operator=(const TintConfigRange& other) { return *this = other.GetValor(); }

protected:
    int Limit(int value) const override;
};

// A colour as 0x00BBGGRR, "0x" and eight digits in the file.
class TcolorConfig : public TintConfig {
public:
    using TintConfig::TintConfig;
    TcolorConfig& operator=(int value) { return Change(value), *this; }
    TcolorConfig& operator=(const TcolorConfig& other) { return *this = other.GetValor(); }

protected:
    void ToText(int value, DString& text) const override;
};

class TboolConfig : public TnumConfig<bool> {
public:
    TboolConfig(bool linked, const char* sec, const char* key, TConfiguracion& store, bool fallback = false)
        : TnumConfig(linked, sec, key, store, fallback) {}
    TboolConfig& operator=(bool value) { return Change(value), *this; }
    TboolConfig& operator=(const TboolConfig& other) { return *this = other.GetValor(); }

protected:
    bool FromText(const char* text) const override;
    void ToText(bool value, DString& text) const override;
};

class TfloatConfig : public TnumConfig<float> {
public:
    TfloatConfig(bool linked, const char* sec, const char* key, TConfiguracion& store, float fallback = 0)
        : TnumConfig(linked, sec, key, store, fallback) {}
    TfloatConfig& operator=(float value) { return Change(value), *this; }
    TfloatConfig& operator=(const TfloatConfig& other) { return *this = other.GetValor(); }
    float Inverse() const { return 1 / GetValor(); }

protected:
    float FromText(const char* text) const override;
    void ToText(float value, DString& text) const override;
};

// A text; line ends in it come back as CR LF. All that reads it goes through `cc_str`.
class TstringConfig : public TvarConfig {
public:
    TstringConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                  const char* fallback = "");
    TstringConfig(const char* sec, const char* key, TConfiguracion& store, const char* fallback = "")
        : TstringConfig(true, sec, key, store, fallback) {}
    TstringConfig& operator=(const char* text) { return SetValorStr(text, true), *this; }
    TstringConfig& operator=(const CDString& text) { return *this = text.c_str(); }
    TstringConfig& operator=(const TstringConfig& other) { return *this = other.d_str(); }

    virtual const char* cc_str() const;
    const char* c_str() const { return cc_str(); }
    const char* GetValor() const { return cc_str(); }
    operator const char*() const { return cc_str(); }
    DString d_str() const;
    operator DString() const { return d_str(); }

    bool operator==(const char* text) const;
    bool operator==(const TstringConfig& other) const { return other == cc_str(); }

    void SetValorStr(const char* text, bool write) override;
    void GetValorStr(DString& text) override;
    void ResetValor() override;

protected:
    DString Value;  // as it stands in the file

private:
    const DString default_;
};

// Texts and files on the left of a text setting: its two conversions alone would leave the choice open.
template <std::derived_from<CDString> T>
bool operator==(const T& text, const TstringConfig& value) {
    return text == value.c_str();
}
template <class T, std::derived_from<TstringConfig> C>
T& operator<<(T& target, const C& value) {
    target << value.c_str();
    return target;
}

// A pen: colour, width, style, kind of line and colour of its border, "0x00FFFF,4,6,doble,0x000000".
class TPenConfig : public TstringConfig {
public:
    using TstringConfig::TstringConfig;
    using TstringConfig::operator=;
};

// A date and time, "2000-01-31 23:59:59".
class TTempsConfig : public TvarConfig {
public:
    TTempsConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                 const TTemps& fallback = {});
    TTempsConfig& operator=(const TTemps& value);
    TTempsConfig& operator=(const TTempsConfig& other) { return *this = other.ReadValT(); }
    TTemps ReadValT() const;
    TTemps GetValor() const { return ReadValT(); }
    operator TTemps() const { return ReadValT(); }

    void SetValorStr(const char* text, bool write) override;
    void GetValorStr(DString& text) override;
    void ResetValor() override { *this = default_; }

private:
    TTemps value_;
    const TTemps default_;
};

// A span of time, in seconds in the file.
class TDifTempsConfig : public TnumConfig<double> {
public:
    TDifTempsConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                    const TDifTemps& fallback = {})
        : TnumConfig(linked, sec, key, store, fallback.segs) {}
    TDifTempsConfig& operator=(const TDifTemps& value) { return Change(value.segs), *this; }
    TDifTempsConfig& operator=(const TDifTempsConfig& other) { return *this = other.ReadValT(); }
    TDifTemps ReadValT() const { return GetValor(); }
    operator TDifTemps() const { return ReadValT(); }

protected:
    double FromText(const char* text) const override;
    void ToText(double value, DString& text) const override;
};

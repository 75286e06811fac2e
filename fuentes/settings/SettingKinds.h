#pragma once
#include "drawing/TFontIG.h"
#include "files/ini/TvarConfig.h"
#include "geo/positions/TPuntoCoord.h"

// Settings that hold more than a number or a text.

// A place on earth, "A,41.579224ºN,2.538300ºE". Its altitude isn't kept: -9999.
class TcoordConfig : public TstringConfig {
public:
    using TstringConfig::TstringConfig;
    TcoordConfig& operator=(const TPuntoCoord& p);
    TcoordConfig& operator=(const TcoordConfig& other) { return TstringConfig::operator=(other), *this; }
    operator TPuntoCoord();  // empty when the text is no place
};

// Texts joined by ",".
class TVecStringConfig : public TstringConfig {
public:
    TVecStringConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                     const char* fallback = "", int capacity = 0);
    using TstringConfig::operator=;

    int Numero() const;
    const char* operator[](int i) const;  // throws TXErrorVectoresDG outside the list

    // The list follows the text by itself; these only do it sooner.
    void ReadValV() const { ActuVect(); }
    void ActuVect() const;
    void ActuVect2() { ActuVect(); }

private:
    mutable VectorS<DString> list_;
    mutable DString read_;  // the text that `list_` was made from
};

// How a list is sorted.
struct TModoOrdenarElems {
    TintConfig Campo;      // number of a data field
    TintConfig Direction;  // 1 ascending
    TcoordConfig Coords;   // where distances are measured from
    TintConfig KindPos;    // what that place is

    TModoOrdenarElems(const char* sec, const char* field, const char* direction, const char* coords,
                      const char* kind, TConfiguracion& store, int fallback);
    void Set(int field, int direction, TPuntoCoord* coords, int kind);
};

// A password or the secret half of a token. Whoever reads it gets the clear text; the file holds it
// enciphered with this user's own key (SettingsKey.h). With another key, and when it was damaged, it reads as
// "".
//
// `acceptsPlain`: a text in the file that isn't enciphered is the password itself, until the next start.
class TCryptStringConfig : public TstringConfig {
public:
    TCryptStringConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                       const char* fallback = "", bool acceptsPlain = false)
        : TstringConfig(linked, sec, key, store, fallback), acceptsPlain_(acceptsPlain) {}
    using TstringConfig::operator=;

    void SetValorStr(const char* text, bool write) override;
    void GetValorStr(DString& text) override { text = d_str(); }
    const char* cc_str() const override;
    void DecryptVal() const;
    void EncryptPlain();  // replaces a clear text in the file

private:
    const bool acceptsPlain_;
    mutable DString plain_;
};

// A font. "@" stands for the default one.
class TFontConfig : public TstringConfig {
public:
    using TstringConfig::TstringConfig;
    TFontConfig& operator=(const TFontIG& source);

    TFontIG f() const;
    // The setting's own record, which an editor may change and then assign. Main thread only.
    TFontIG& f2();
    int GetFontSize() const { return f().lfHeight; }  // pixels, negative
    void SetFontSize(int height);

private:
    void Lee() const;

    mutable TFontIG source_;
    mutable DString read_;  // the text that `source_` was made from
};

#pragma once
#include "base/DString.h"

#include <memory>
#include <string>
#include <vector>

// A JSON value with all that it holds.
//
// Missing members read as null, 0 or false. Members that are added belong to the value
// they were added to; what a Create… function makes is the caller's until then.
class CJSON {
public:
    CJSON() = default;
    ~CJSON();
    CJSON(const CJSON&) = delete;
    CJSON& operator=(const CJSON&) = delete;

    bool Parse(const DString&);  // replaces the value; false, and null, for an empty text or a syntax error

    CJSON* GetObjectItem(const char* nombre);  // null when missing
    const CJSON* GetObjectItem(const char* nombre) const;
    int GetArraySize() const;  // members of an object count too
    CJSON* GetArrayItem(int i);
    const CJSON* GetArrayItem(int i) const;

    const char* GetObjectValueString(const char* nombre) const;  // null when missing, "" when it is no text
    const char* GetValueString() const;                          // "" when it is no text
    bool GetObjectValueTrue(const char* nombre) const;           // only for the literal true
    int GetObjectValueInt(const char* nombre) const;
    long long GetObjectValueInt64(const char* nombre) const;
    double GetObjectValueDouble(const char* nombre) const;

    static CJSON* CreateObject();
    static CJSON* CreateArray();
    static CJSON* CreateNumber(double);

    void AddItemToObject(const char* nombre, CJSON* nowItsOwn);
    void AddItemToArray(CJSON* nowItsOwn);
    void AddStringToObject(const char* nombre, const char* valor);
    void AddNumberToObject(const char* nombre, double valor);
    void AddTrueToObject(const char* nombre);
    void AddNullToObject(const char* nombre);

    bool Print(DString&) const;             // appends, one member a line, and a line feed
    bool PrintUnformatted(DString&) const;  // appends, without any blank

private:
    friend class JsonReader;
    enum class Tipo { Null, False, True, Numero, Texto, Lista, Object };

    void Vacia();
    void SetNumber(double);
    CJSON& Nuevo(const char* nombre, Tipo);
    void Write(std::string&, int nivel, bool formato) const;

    Tipo kind_ = Tipo::Null;
    std::string name_, text_;
    double number_ = 0;
    long long integer_ = 0;  // the same number, exact in 64 bits
    std::vector<std::unique_ptr<CJSON>> children_;
};

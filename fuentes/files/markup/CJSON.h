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

    CJSON* GetObjectItem(const char* name);  // null when missing
    const CJSON* GetObjectItem(const char* name) const;
    int GetArraySize() const;  // members of an object count too
    CJSON* GetArrayItem(int i);
    const CJSON* GetArrayItem(int i) const;

    const char* GetObjectValueString(const char* name) const;  // null when missing, "" when it is no text
    const char* GetValueString() const;                        // "" when it is no text
    bool GetObjectValueTrue(const char* name) const;           // only for the literal true
    int GetObjectValueInt(const char* name) const;
    long long GetObjectValueInt64(const char* name) const;
    double GetObjectValueDouble(const char* name) const;

    static CJSON* CreateObject();
    static CJSON* CreateArray();
    static CJSON* CreateNumber(double);

    void AddItemToObject(const char* name, CJSON* nowItsOwn);
    void AddItemToArray(CJSON* nowItsOwn);
    void AddStringToObject(const char* name, const char* value);
    void AddNumberToObject(const char* name, double value);
    void AddTrueToObject(const char* name);
    void AddNullToObject(const char* name);

    bool Print(DString&) const;             // appends, one member a line, and a line feed
    bool PrintUnformatted(DString&) const;  // appends, without any blank

private:
    friend class JsonReader;
    enum class Tipo { Null, False, True, Numero, Texto, Lista, Object };

    void Vacia();
    void SetNumber(double);
    CJSON& Nuevo(const char* name, Tipo);
    void Write(std::string&, int level, bool format) const;

    Tipo kind_ = Tipo::Null;
    std::string name_, text_;
    double number_ = 0;
    long long integer_ = 0;  // the same number, exact in 64 bits
    std::vector<std::unique_ptr<CJSON>> children_;
};

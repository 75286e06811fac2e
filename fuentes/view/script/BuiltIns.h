#pragma once
#include "view/script/TVarnoScript.h"

// The functions that scripts call on objects. Each is a row of a table; docs/scripting.md has a line for
// each.

// One call: its object, its arguments and its result. What isn't of the wanted kind throws.
struct TParametrosFunc {
    TVarnoScript& script;
    std::string_view name;
    const TTokenCS& arguments;
    TTokenCS& result;
    HandlePtr self;  // null for "VarnoGPS", "VarnoScript" and "Monitor"

    int Numero() const { return arguments.Numero(); }
    void VerificaNumero(int least, int most) const;
    DString GetAsString(int i) const;
    TStringNomFitx GetAsFile(int i) const { return GetAsString(i); }
    DString OptionalString(int i) const { return i < Numero() ? GetAsString(i) : DString(); }
    int GetAsInteger(int i) const;
    double GetAsDouble(int i) const;
    TElementoGPS& GetAsObject(int i) const { return script.Element(*script.GetAsObject(arguments[i])); }
    TVarVarno& GetAsVarRef(int i) const;
    TRectIGd& GetAsRectangle(int i) const;
    TPuntoCoord GetAsCoord(int i) const { return script.GetAsCoord(arguments[i]); }
    TRectIGd Edges(int first) const;           // four numbers: left, bottom, right, top
    TRectCoord DegreesWgs84(int first) const;  // four numbers: west, south, east, north

    template <class T = TElementoGPS>
    T& Self() const {
        auto* element = dynamic_cast<T*>(&script.Element(*self));
        Verifica(element, "Internal VarnoScript Error");
        return *element;
    }

    void Return(double number) const { result.SetAsDouble(number); }
    void Return(const DString& text) const { result.SetAsString(text.View()); }
    void Return(HandlePtr object) const {
        if (object) result.SetAsPointer(std::move(object));
    }

    // Lets the window go on during the operation, and throws its error text when it answers false.
    void Slowly(const std::function<bool(DString& error)>& operation) const;
    [[noreturn]] void Fail(const DString& error) const;  // without a text, one that names the built-in
};

struct BuiltIn {
    static constexpr int kAny = -1;
    enum Thread { Script, Main };

    std::string_view name;
    int count;  // of arguments
    void (*run)(const TParametrosFunc&);
    Thread thread = Script;
};
using BuiltIns = std::span<const BuiltIn>;
using Call = const TParametrosFunc&;

inline void WithoutEffect(Call) {}

void Ejecuta_Funcion_VarnoGPS(Call call);
void Ejecuta_Funcion_VarnoScript(Call call);
void Ejecuta_Funcion_Monitor(Call call);
void Ejecuta_Funcion_Objeto(Call call);

// Of "VarnoGPS".
BuiltIns ProgramFileBuiltIns();
BuiltIns ProgramMapBuiltIns();
BuiltIns ProgramViewBuiltIns();

BuiltIns LanguageBuiltIns();
BuiltIns MonitorBuiltIns();
BuiltIns CommonMethods();
BuiltIns MethodsOfKind(TTipoObjetoGPS kind);  // but for maps and creators of maps
BuiltIns MapMethods();
BuiltIns CreatorMethods();
BuiltIns ValueMethods();
BuiltIns ArrayMethods();

void SaveAs(Call call, TElementoGPS& element, const TStringNomFitx& file, const DString& options);
class TMapa;
void VectorsChanged(Call call, TMapa& map);                   // its extent and its index follow
DString JoinedFields(std::initializer_list<DString> fields);  // for a command; see CommandFields.h

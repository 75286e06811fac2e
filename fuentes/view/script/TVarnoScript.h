#pragma once
#include <optional>
#include <set>
#include <span>

#include "geo/projections/TProyeccion.h"
#include "script/TVarnoScriptBase.h"
#include "view/script/ScriptValues.h"

class ScriptThread;
class TVisor_VarnoGPS;
class TVolGPS;

// The script language bound to the program: variables, properties, and the built-ins of BuiltIns.h.
//
// Variables stay from one run to the next. Scripts run on a thread of their own (ScriptThread.h); all that is
// public here but Run is for that thread.
class TVarnoScript : public TVarnoScriptBase {
public:
    explicit TVarnoScript(TVisor_VarnoGPS& view) : view(view) {}

    // From the main thread: does the work, which calls Ejecuta, and brings what it changed up to date.
    bool Run(const std::function<bool()>& work, DString& error);

    TVisor_VarnoGPS& view;
    std::optional<TProyeccion> projection;
    bool showMap =
        false;       // the map stays as it is meanwhile, but from "Repaint2D" until the next long operation
    int datum = -1;  // in which the script reads and writes positions; -1: the internal one
    std::set<ElementNumber> opened;                   // files, by this run
    bool HasChangesOfUser(TElementoGPS& file) const;  // which he hasn't saved

    // ---- Objects. Those of the program may only be used until the statement ends, or Release. ----
    HandlePtr Handle(TElementoGPS& element, const ElementHandle* parent = nullptr);
    HandlePtr PointHandle(const ElementHandle& track, int index);
    HandlePtr Adopt(std::unique_ptr<TElementoGPS> parentless);
    TElementoGPS& Element(const ElementHandle& handle);  // throws when it is gone
    static HandlePtr GetAsObject(const TTokenCS& value);
    TPuntoCoord GetAsCoord(const TTokenCS& value);
    const TProyeccion& Projection() const;  // throws without one
    std::span<TElementoGPS* const> Children(TElementoGPS& element);
    void Changed(TElementoGPS& element);  // a track's figures follow at Update
    void Update();

    // ---- Threads ----
    void Hold();
    void Release();                                        // before anything that takes long
    void OnMainThread(const std::function<void()>& call);  // its error messages become the script's
    // The element that the command opened or made, or null. Without `target` it is for the selected element.
    HandlePtr EjecutaComandaPpal(int id, const DString& param, const ElementHandle* target = nullptr);
    HandlePtr AsCommand(int id, const std::function<TElementoGPS*()>& work);

protected:
    void Interpreta_Word_Var(TTokenCS& token, bool values) override;
    void Ejecuta_Asignacion3(const TTokenCS& target, const TTokenCS& value, TTokenCS& result) override;
    void Ejecuta_Funcion3(const TTokenCS& name, TTokenCS& call, TTokenCS& result) override;
    void BetweenStatements() override;

private:
    using Names = std::span<const TTokenCS>;
    struct Variable {
        HandlePtr handle;
        TVarVarno* value = nullptr;  // when that is what it holds
    };
    struct NameHash : std::hash<std::string_view> {
        using is_transparent = void;
    };

    void TellNotes();
    const Variable& Busca_Objeto(std::string_view name);
    void Crea_Variable(std::string_view name, const TTokenCS& value);
    HandlePtr ObjectNamed(TTokenCS first, bool values);

    // ---- Properties.cpp ----
    TTokenCS Lee_Propiedad_Obj(TElementoGPS& element, Names names);
    void Modifica_Propiedad_Obj(TElementoGPS& element, Names names, const TTokenCS& value);
    void Modifica_Config(Names names, const TTokenCS& value);
    std::optional<double> ReadCoordinate(TPuntoCoord place, std::string_view part) const;
    void WriteCoordinate(TPuntoCoord& place, std::string_view part, double value) const;

    std::unordered_map<std::string, Variable, NameHash, std::equal_to<>> variables_;
    Variable program_, monitorObject_;
    ScriptThread* thread_ = nullptr;
    std::vector<HandlePtr> changedTracks_;
    std::vector<DString> notes_;
    bool changed_ = false;
    std::set<ElementNumber> ownChanges_;  // files that earlier runs have left unsaved
    struct {
        const TElementoGPS* parent = nullptr;
        int turn = -1;
        std::vector<TElementoGPS*> list;
    } children_;
};

void SetAsCoordPtr(TTokenCS& result, const TPuntoCoord& place);             // a copy, as a text
[[noreturn]] void ThrowNaming(const char* message, std::string_view name);  // in the place of its "%s"

// Runs a script file, after the statements of `prefix`, and tells its error. Main thread.
bool Abre_Script(TVisor_VarnoGPS& view, const TStringNomFitx& file, const char* prefix = "");

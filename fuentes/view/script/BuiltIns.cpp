// Which built-in a call means, and how it gets its arguments.
#include "view/script/BuiltIns.h"

#include "base/Meanwhile.h"
#include "commands/Commands.h"
#include "geo/positions/TRectCoord.h"
#include "view/commands/CommandFields.h"

namespace {

// Names that stand for a command of the program, or -1. Callers look here before the tables, so a
// name listed here hides a built-in of the same name.
int BuscaComandaVarnoScript(std::string_view name) {
    static constexpr std::pair<std::string_view, int> kCommands[] = {
        {"DownloadTrack", CMD_ReceiveTracksFromGps},
        {"SendTrackGPS", CMD_SendTrackToGps},
        {"OpenTrackserver", CMD_PlayInLoop},
        {"SetAsPrimaryMap", CMD_MakeMainMap},
        {"SendToBack", CMD_SendToBack},
        {"BringToFront", CMD_BringToFront}};
    for (const auto& [known, id] : kCommands)
        if (known == name) return id;
    return -1;
}

// The order of the tables decides when two have the name. The count is checked here, which lets
// the functions index their arguments without looking; those with kAny must check it themselves.
// The call is captured by reference, so OnMainThread must not return before the function has run.
void RunFirstOf(Call call, std::initializer_list<BuiltIns> tables) {
    for (const BuiltIns table : tables) {
        const auto row = std::ranges::find(table, call.name, &BuiltIn::name);
        if (row == table.end()) continue;
        if (row->count != BuiltIn::kAny) call.VerificaNumero(row->count, row->count);
        return row->thread == BuiltIn::Main ? call.script.OnMainThread([&] { row->run(call); })
                                            : row->run(call);
    }
    ThrowNaming(kUnknownFunction, call.name);
}

// The script's own values share the kind OBJ_Other and are told apart by their class. Anything
// else of that kind gets an empty table, which leaves it the common methods.
BuiltIns OwnMethods(const TElementoGPS& element) {
    if (element.Tipo() == OBJ_Map) return MapMethods();
    if (element.Tipo() == OBJ_VectorMap) return CreatorMethods();
    if (element.Tipo() != OBJ_Other) return MethodsOfKind(element.Tipo());
    if (dynamic_cast<const TVarVarno*>(&element)) return ValueMethods();
    return dynamic_cast<const TVecVarno*>(&element) ? ArrayMethods() : BuiltIns();
}

}  // namespace

void Ejecuta_Funcion_VarnoGPS(Call call) {
    if (const int id = BuscaComandaVarnoScript(call.name); id >= 0) {
        // GetAsString doesn't compare its index with the number of arguments, so the count has to
        // be checked first.
        call.VerificaNumero(1, 1);
        return call.Return(call.script.EjecutaComandaPpal(id, call.GetAsString(0)));
    }
    RunFirstOf(call, {ProgramFileBuiltIns(), ProgramMapBuiltIns(), ProgramViewBuiltIns()});
}

void Ejecuta_Funcion_VarnoScript(Call call) { RunFirstOf(call, {LanguageBuiltIns()}); }
void Ejecuta_Funcion_Monitor(Call call) { RunFirstOf(call, {MonitorBuiltIns()}); }

void Ejecuta_Funcion_Objeto(Call call) {
    // Called on an object, the command gets that object as its target, and its text may be left
    // out.
    if (const int id = BuscaComandaVarnoScript(call.name); id >= 0)
        return call.Return(call.script.EjecutaComandaPpal(id, call.OptionalString(0), call.self.get()));
    const TElementoGPS& element = call.script.Element(*call.self);
    // The view answers to the functions of "VarnoGPS" too, after the common methods.
    if (element.Tipo() == OBJ_View)
        return RunFirstOf(
            call, {CommonMethods(), ProgramFileBuiltIns(), ProgramMapBuiltIns(), ProgramViewBuiltIns()});
    RunFirstOf(call, {CommonMethods(), OwnMethods(element)});
}

DString JoinedFields(std::initializer_list<DString> fields) {
    DString joined;
    // The address tells the first field, so the separator goes between fields and not before them.
    // An empty field keeps its place: "a", "" and "b" give two separators in a row.
    for (const DString& field : fields)
        (&field == fields.begin() ? joined : joined << kFieldSeparator) << field;
    return joined;
}

// ---- Arguments

void TParametrosFunc::VerificaNumero(int least, int most) const {
    if (Numero() < least || Numero() > most) ThrowNaming(kWrongParameters, name);
}

DString TParametrosFunc::GetAsString(int i) const {
    Verifica(arguments[i].kind == TK_String, kNoStringGiven);
    return arguments[i].text.Copy();
}

double TParametrosFunc::GetAsDouble(int i) const {
    Verifica(arguments[i].kind == TK_Number, kNoNumberGiven);
    return arguments[i].number;
}

// GetAsDouble is called just for its check, which throws if the argument isn't a number.
int TParametrosFunc::GetAsInteger(int i) const { return GetAsDouble(i), arguments[i].WrittenInteger(); }

// Takes the variable named in the argument or, if there is none, an object that is itself a
// variable.
TVarVarno& TParametrosFunc::GetAsVarRef(int i) const {
    TVarVarno* variable =
        arguments[i].variable ? arguments[i].variable : dynamic_cast<TVarVarno*>(&GetAsObject(i));
    Verifica(variable, kNoVariable);
    return *variable;
}

// A reference into the script's variable: what the caller writes there, the script sees.
TRectIGd& TParametrosFunc::GetAsRectangle(int i) const {
    TVarVarno& variable = GetAsVarRef(i);
    Verifica(variable.type == TVarVarno::Rectangle, "Object should be TRectProj");
    return variable.rect;
}

TRectIGd TParametrosFunc::Edges(int first) const {
    TRectIGd edges;
    // Edges(1) reads the arguments 1 to 4 in this order. Infinite values and NaN are refused, so
    // DegreesWgs84 can clamp without meeting them.
    for (double* edge : {&edges.left, &edges.bottom, &edges.right, &edges.top})
        Verifica(std::isfinite(*edge = GetAsDouble(first++)), kNoNumberGiven);
    return edges;
}

TRectCoord TParametrosFunc::DegreesWgs84(int first) const {
    const TRectIGd edges = Edges(first);
    // Edges beyond the globe are moved to its limit instead of being refused: -190 becomes -180.
    const auto longitude = [](double degrees) { return std::clamp(degrees, -180., 180.); };
    const auto latitude = [](double degrees) { return std::clamp(degrees, -90., 90.); };
    TRectCoord area;
    area.Importa_LatLon84(longitude(edges.left), latitude(edges.bottom), longitude(edges.right),
                          latitude(edges.top));
    return area;
}

// The script's hold is given up for the operation and isn't taken again here; a caller that goes
// on with elements calls Hold afterwards.
void TParametrosFunc::Slowly(const std::function<bool(DString&)>& operation) const {
    script.Update();
    // exchange clears the request, so the main thread is called for it once.
    if (std::exchange(script.showMap, false)) script.OnMainThread([] {});
    script.Release();
    // An operation that starts its monitor would take back a cancel, and lose the script's own progress.
    TMonitorProcHijo part(script.monitor, 0);
    // Declared after part, so it ends first and the script's monitor is back before part is gone.
    const Meanwhile ofPart(script.monitor, &part);
    if (DString error; !operation(error)) Fail(error);
}

void TParametrosFunc::Fail(const DString& error) const {
    // Comes first because a cancelled operation answers false as well, and that isn't an error to
    // report.
    if (script.monitor->HayStop()) throw ScriptStopped{};
    if (!error.strlen()) ThrowNaming(kErrorIn, name);
    throw TXErrorScript{error};
}

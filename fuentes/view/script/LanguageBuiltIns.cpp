// The built-ins of "VarnoScript" and "Monitor".
#include <ctime>

#include "base/TRegistroUsuario.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/script/BuiltIns.h"

namespace {

void RequiredVersion(Call call) {
    // Keeps a decimal version from falling just under its whole hundredths. In doubles 1.15 * 100
    // gives 114.99999999999999, while (1.15 + 0.0001) * 100 gives about 115.01.
    constexpr double kRounding = 0.0001;
    Verifica(Saturated((call.GetAsDouble(0) + kRounding) * 100) <= Version_Programa_100(),
             "This VarnoScript is designed for a newer version or VarnoGPS");
}

void GetYear(Call call) {
    constexpr int kFirstYear = 1900;
    const time_t now = time(nullptr);
    // localtime_r fills this local buffer, so no static tm is shared between threads. tm_year
    // counts from 1900: 100 becomes 2000.
    tm local{};
    call.Return(localtime_r(&now, &local)->tm_year + kFirstYear);
}

void CreateRandom(Call call) {
    call.Return(call.GetAsInteger(0));
    call.GetAsInteger(1);
}

void SetProjection(Call call) {
    const DString projection = call.GetAsString(0), datumName = call.GetAsString(1);
    call.script.Hold();
    // emplace replaces the earlier projection before the text is parsed, so after a failure the
    // script has none, not the old one.
    if (DString error; !call.script.projection.emplace().Lee_IMP(projection, error)) {
        call.script.projection.reset();
        call.Fail(error);
    }
    const int datum = Datums->Obten_Datum_Str(datumName);
    // Relies on Fail not returning; otherwise the negative index would be stored as the datum.
    if (datum < 0) call.Fail(DString(PtrIdiomaDef->DudazUZI[56]) << datumName);  // "Unknown datum: "
    call.script.datum = datum;
}

// Update and Release run before the wait, even for zero or negative ms, so Sleep(0) still does
// both and returns without waiting. If the monitor's Sleep gives false, the script is ended by
// ScriptStopped.
void Sleep(Call call) {
    constexpr int kStepMs = 50;
    const int ms = call.GetAsInteger(0);
    call.script.Update();
    call.script.Release();
    if (ms > 0 && !call.script.monitor->Sleep(ms, kStepMs)) throw ScriptStopped{};
}

void ObjectAtPtr(Call call) {
    const int number = call.GetAsInteger(0);
    call.script.Hold();
    // The script passes an element number, not an address. Zero and negative numbers skip the
    // lookup and fail in the check below, as does an element of another view.
    TElementoGPS* const element = number > 0 ? NumberedElement(ElementNumber(number)) : nullptr;
    Verifica(element && element->GetMain() == &call.script.view, "Error, wrong ptr at ObjectAtPtr");
    call.Return(call.script.Handle(*element));
}

void Echo(Call call) {
    DString text = call.GetAsString(0);
    TIdiomaDef::Sustituye_Id_Idioma(text);
    call.script.output.Append(text.View());
}

void FileRename(Call call) {
    const TStringNomFitx from = call.GetAsFile(0), to = call.GetAsFile(1);
    // The comma sets the message first, then yields the result of Move_File, which takes no error
    // text of its own.
    call.Slowly(
        [&](DString& error) { return error = "Error renaming file", TFitxUtils::Move_File(from, to); });
}

void Start(Call call) {
    // Read before Start is called: once a stop is pending, the argument is still converted but no
    // new count of steps begins.
    const bool cancelled = call.script.monitor->HayStop();
    if (const int steps = call.GetAsInteger(0); !cancelled) call.script.monitor->Start(steps);
}

// Each row gives the script's name, the number of arguments and the function. Exit leaves by an
// exception, which unwinds the calls in between. RoundInt takes halves away from zero: 2.5 gives 3
// and -2.5 gives -3. max and min compare as doubles, also for whole numbers.
constexpr BuiltIn kLanguage[] = {
    {"RequiredVersion", 1, RequiredVersion},
    {"GetVersion", 0, [](Call call) { call.Return(Version_Programa_100()); }},
    {"GetYear", 0, GetYear},
    {"CreateRandom", 2, CreateRandom},
    {"SetProjection", 2, SetProjection},
    {"Sleep", 1, Sleep},
    {"ObjectAtPtr", 1, ObjectAtPtr},
    {"Exit", 0, [](Call) { throw TXExitScript{}; }},
    {"Echo", 1, Echo},
    {"FileExists", 1,
     [](Call call) { call.Return(TFitxUtils::Verifica_Existencia_Archivo(call.GetAsFile(0))); }},
    {"FileRename", 2, FileRename},
    {"CreateDirectory", 1,
     [](Call call) { Verifica(TFitxUtils::Crea_Carpeta(call.GetAsFile(0)), "Error creating folder"); }},
    {"DirectoryExists", 1,
     [](Call call) { call.Return(TFitxUtils::Verifica_Existencia_Carpeta(call.GetAsFile(0))); }},
    {"RoundInt", 1, [](Call call) { call.Return(Saturated(std::round(call.GetAsDouble(0)))); }},
    {"max", 2, [](Call call) { call.Return(std::max(call.GetAsDouble(0), call.GetAsDouble(1))); }},
    {"min", 2, [](Call call) { call.Return(std::min(call.GetAsDouble(0), call.GetAsDouble(1))); }},
};

constexpr BuiltIn kMonitor[] = {
    {"Start", 1, Start},
    {"Step", 0, [](Call call) { call.script.monitor->Incre(); }},
};

}  // namespace

BuiltIns LanguageBuiltIns() { return kLanguage; }
BuiltIns MonitorBuiltIns() { return kMonitor; }

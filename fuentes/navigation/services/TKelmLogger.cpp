/*
 * Formats navigation events as short text records and passes them through Write, which puts the
 * prefix from Head in front and hands the line to the open TRegistra. One mutex guards Registro,
 * the log day, the identifier and the last warning code; Open and Head expect it to be held
 * already. InitLogger must come first, since Write drops records while no file is open.
 */
#include "navigation/services/TKelmLogger.h"

#include <numbers>

#include "base/TRegistra.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/TFitxUtils.h"

namespace {

// A little under ten seconds, so that a call coming 9.95 s after the last point still counts.
constexpr double kSecondsBetweenPoints = 9.9;
constexpr double kKmhPerMs = 3.6;
constexpr const char* kSectors[] = {"N  ", "NE ", "E  ", "SE  ", "S  ", "SW ", "W  ", "NW ", "N "};

TKelmLogger theOne;

TTempsLocal LocalNow() {
    TTempsUTC now;
    now.Set_Ahora();
    return now;
}

const char* SectorOf(double course) {
    constexpr double kPi = std::numbers::pi;
    // Written as a negation so that NaN leaves here too, before the conversion to int.
    if (!(course <= 2 * kPi)) return "  ";
    // Half a sector is added to centre each name on its direction: 0.5 gives (0.5 + 0.39) / 0.79 =
    // 1.1, NE. A full turn gives 8.5, hence the ninth entry, north again.
    return kSectors[int((std::max(course, 0.0) + kPi / 8) / (kPi / 4))];
}

}  // namespace

TKelmLogger* const KelmLogger = &theOne;

TKelmLogger::TKelmLogger() = default;
// Defined here because the unique_ptr needs the complete TRegistra, which the header only
// declares.
TKelmLogger::~TKelmLogger() = default;

void TKelmLogger::InitLogger() {
    const std::scoped_lock lock(mutex_);
    Open(LocalNow());
}

void TKelmLogger::Close() {
    const std::scoped_lock lock(mutex_);
    Registro.reset();
}

void TKelmLogger::Open(const TTempsLocal& day) {
    Fecha_Log = day;
    TStringNomFitx file;
    file.Set_Path_AppData();
    file << "log" << DString().Dsprintf("data%4d%02d%02d.txt", day.Anyo, day.Mes, day.Dia);
    TFitxUtils::Crea_Carpeta(file, true);
    Registro = std::make_unique<TRegistra>(file, true, true, true, true);
}

bool TKelmLogger::UsaBoolLogger() {
    const std::scoped_lock lock(mutex_);
    return Registro != nullptr;
}

void TKelmLogger::SetNDIdentifier(const DString& serialNumber) {
    const std::scoped_lock lock(mutex_);
    const int length = serialNumber.strlen();
    Identificador = serialNumber.SubString(std::max(length - 7, 0), std::max(length - 3, 0));
}

void TKelmLogger::SetWarningCode(char letter, int number) {
    if (letter == 'E' && number == 1) return;  // the title of every box
    const std::scoped_lock lock(mutex_);
    Codigo_Aviso.Dsprintf("%c%03d", letter, number);
}

DString TKelmLogger::Head() {
    const TTempsLocal now = LocalNow();
    // On a new day this replaces Registro, so Write must build its line before it calls Reg.
    if (!Mismo_Dia(now, Fecha_Log)) Open(now);
    return DString().Dsprintf("QRT%s %02d%02d%04d %02d:%02d:%02d ", Identificador.c_str(), now.Dia, now.Mes,
                              now.Anyo, now.Hora, now.Minuto, int(now.Segundo));
}

void TKelmLogger::Write(const DString& record) {
    const std::scoped_lock lock(mutex_);
    // Tested before Head, which could otherwise open a file for a closed log.
    if (!Registro) return;
    const DString line = Head() << record;
    Registro->Reg(line);
}

void TKelmLogger::LogNavigationMode(int viewMode) { Write(viewMode ? "M 3" : "M 2"); }

void TKelmLogger::LogJourneyStart(bool searched, bool fastest, int journey) {
    Write(DString().Dsprintf("J JOU%04d %c %c ", journey, searched ? 'Y' : 'N', fastest ? 'F' : 'S'));
}

void TKelmLogger::LogJourneyEnd(int journey) { Write(DString().Dsprintf("J JOU%04d E ", journey)); }

void TKelmLogger::LogFunctionOnOff(bool on, int command, bool internal) {
    Write(DString().Dsprintf("F %04d%c%01d", command, internal ? 'i' : 'v', on));
}

void TKelmLogger::LogRouteRecalculated(int count) { Write(DString().Dsprintf("R %02d", count)); }

void TKelmLogger::LogWarningMessage() {
    DString code;
    {
        // The inner block frees the mutex before Write locks it again; std::mutex is not
        // recursive.
        const std::scoped_lock lock(mutex_);
        code = Codigo_Aviso;
    }
    LogWarningMessage(code);
}

void TKelmLogger::LogWarningMessage(const DString& text) { Write(DString("W ") << text); }

void TKelmLogger::LogRouteData(TDatos_VarnoGPS& document) {
    // Spares the lookups when the log is closed. The lock is not kept, so Write tests again.
    if (!UsaBoolLogger()) return;
    const auto number = [&](TEnumCampo field) {
        TValCampo value;
        TParamsRetValCampo plain{.internacional = true};
        document.Retorna_Val_Campo_Global2(field, value, plain);
        return value.valor;
    };
    const auto kmh = [&](TEnumCampo field) { return std::max(number(field) * kKmhPerMs, 0.0); };
    // Zero padding keeps the columns aligned: 41.3879 becomes +041.38790, and a speed of 13.9
    // becomes 050.04.
    Write(DString().Dsprintf(
        "T %+010.5f %+010.5f %02.0f %06.2f %03.0f %02.0f %s", number(CAMPO_TrackLatitude),
        number(CAMPO_TrackLongitude), std::max(number(CAMPO_LiveSatellites), 0.0), kmh(CAMPO_Speed),
        kmh(CAMPO_SpeedLimit), number(CAMPO_RoadCategory), SectorOf(number(CAMPO_Course))));
}

void TKelmLogger::NewTrackPoint(TDatos_VarnoGPS& document) {
    if (!UsaBoolLogger()) return;
    const TTempsLocal now = LocalNow();
    if (!Ultimo_Punto.Es_NULL() && now - Ultimo_Punto < kSecondsBetweenPoints) return;
    LogRouteData(document);
    // Set only when a point is logged, so frequent calls in between do not put off the next one.
    Ultimo_Punto = now;
}

/*
 * Decides when the value of a data field breaks its limits and how often that is to be told, and
 * offers those settings as editable properties. Verifica judges a value and IsDue applies the
 * repeat rule to one that fired; they share rearmed_, which a value within the limits sets and
 * IsDue clears. The property methods read and change the same fields that Guarda packs into one
 * comma-separated entry and LeeConfig unpacks. A change made through them reaches the settings
 * only when Guarda is called. The list at the end presents a set of alarms as children in the
 * element tree.
 */
#include "navigation/fleet/TAlarmaCampo.h"

#include "base/Platform.h"
#include "commands/Commands.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "settings/TConfig.h"

namespace {

constexpr TEnumCampo kWatchedField = CAMPO_AlarmField, kMaximum = CAMPO_AlarmMaximumValue,
                     kMinimum = CAMPO_AlarmMinimumValue;
// In seconds: used when a stored entry has no repeat word, and when repeating is switched on in
// the properties.
constexpr int kUsualRepeat = 60;
constexpr int kStoredDecimals = 8;
constexpr int kIconAlarm = 22;

// The words of a stored entry.
enum Word {
    // Guarda writes the words in this order and LeeConfig picks them by index, so both must change
    // together. A new word belongs at the end, because shorter entries are told by their count.
    WORD_Format,
    WORD_MaximumOn,
    WORD_Maximum,
    WORD_MinimumOn,
    WORD_Minimum,
    WORD_SoundOn,
    WORD_Sound,
    WORD_Repeat,
    WORD_Notice
};

// A kilometre is too coarse for what lies ahead.
TEnumTipoMagnitudes MagnitudeOfLimits(TEnumCampo watched) {
    // Magnitud_Campo reports this magnitude and Modifica_Campo_Global2 converts typed limits with
    // it. If the two differed, a limit would be read in another unit than the one it is shown in.
    return IsNavigationDistance(watched) ? MAG_Radio : MagnitudeShown(watched, Magnitud_Campo(watched));
}

TCampos Limits() {
    TCampos limits;
    limits.Anyade(kMaximum), limits.Anyade(kMinimum);
    return limits;
}

}  // namespace

TAlarmaCampo::TAlarmaCampo(const char* section, TElementoGPS* parent)
    : TElementoGPS(OBJ_Other, parent), section_(section) {
    bits.visible = true;
}

// Only the switches and the history go; the field, the limit numbers, the sound and the repeat
// stay as they were.
void TAlarmaCampo::Reset() {
    maximumOn = minimumOn = onIncrease = false;
    lastValue_.reset();
    Rearm();
}

void TAlarmaCampo::Rearm() {
    // Both are needed: rearmed_ lets an alarm that tells once go off again, and lastTold_ at -1
    // frees a repeating one from waiting out its interval.
    rearmed_ = true;
    lastTold_ = -1;
}

void TAlarmaCampo::ValueGone() {
    constexpr double kSeconds = 10;  // a sensor may fail again and again
    // Told at 0 s and without a value at 4 s, it stays quiet; without a value at 12 s, it is armed
    // again. lastTold_ isn't touched, so a repeating alarm still waits for its interval.
    if (!WasToldWithin(kSeconds)) rearmed_ = true;
}

bool TAlarmaCampo::IsDepth() const {
    return field == CAMPO_NavWaterDepth || field == CAMPO_NavWaterDepthAtNextPoint ||
           field == CAMPO_NavWaterDepthAhead;
}

// The comparisons are strict: a value equal to a limit is within it. The maximum is tested first,
// so it wins if both limits are broken.
int TAlarmaCampo::Verifica(double value) {
    if (maximumOn && value > maximum) return 1;
    if (IsDepth() ? value < Config->TiempoReal.CaladoBarco : minimumOn && value < minimum) return -1;
    rearmed_ = true;
    // The first value is compared with itself and so never counts as grown. The values 3, 5, 5
    // give 0, 1, 0. Values that broke a limit returned earlier and aren't remembered here.
    return onIncrease && std::exchange(lastValue_, value).value_or(value) < value;
}

// Asking has an effect: it uses up rearmed_ and, when due, starts the interval anew, so ask once
// per firing. With a repeat of 60 told at tick 5000, 65000 is still too soon and 65001 is due. A
// repeat of 0 tells once per rearming, and a negative one never.
bool TAlarmaCampo::IsDue() {
    const double now = GetTickCountAdvD();
    const bool wasRearmed = std::exchange(rearmed_, false);
    const bool due = repeatSeconds > 0 ? lastTold_ < 0 || now - lastTold_ > repeatSeconds * 1000.0
                                       : !repeatSeconds && wasRearmed;
    if (due) lastTold_ = now;
    return due;
}

bool TAlarmaCampo::WasToldWithin(double seconds) const {
    return lastTold_ >= 0 && GetTickCountAdvD() - lastTold_ < seconds * 1000;
}

// A limit outside the range changes nothing: 0 to 100 becomes 0 to 80 with a maximum of 80, and
// stays as it is with one of 120.
void TAlarmaCampo::Corrige_Extremos(double& low, double& high) const {
    if (maximumOn) high = std::min(high, maximum);
    if (minimumOn) low = std::max(low, minimum);
}

// ---- In the settings

void TAlarmaCampo::LeeConfig(TEnumCampo watched) {
    // Set before reading, since its number is the key. Without a stored entry, all the rest keeps
    // its present values.
    field = watched;
    DString entry;
    Config->GetValorStr(section_, DString() << int(field), entry);
    const TPalabrasStr words(entry, ",", -1, true);
    if (!words.Numero) return;
    const auto flag = [&](Word word) { return Datof(words[word]) != 0; };
    // A word exists when the count exceeds its index, so the limits need at least five words; with
    // fewer they stay as they were.
    if (words.Numero > WORD_Minimum) {
        maximumOn = flag(WORD_MaximumOn), maximum = Datof(words[WORD_Maximum]);
        minimumOn = flag(WORD_MinimumOn), minimum = Datof(words[WORD_Minimum]);
    }
    soundOn = words.Numero > WORD_Sound && flag(WORD_SoundOn);
    if (words.Numero <= WORD_Sound) return;
    sound = words[WORD_Sound];
    // Undoes what Guarda did to the name: a comma in it would otherwise split it into two words.
    sound.Sustituye("%2C", ",");
    repeatSeconds = words.Numero > WORD_Repeat ? std::atoi(words[WORD_Repeat]) : kUsualRepeat;
    extraNotice = flag(WORD_Notice);
}

// It is also listed among those that are read at the start.
void TAlarmaCampo::Guarda() {
    const DString key = DString() << int(field);
    DString entry, file = sound;
    file.Sustituye(",", "%2C");
    entry.SetPrecision_Floats(kStoredDecimals);
    // The leading 1 fills WORD_Format, which LeeConfig doesn't look at but which keeps the other
    // words at their index.
    entry << "1," << maximumOn << "," << maximum << "," << minimumOn << "," << minimum << "," << soundOn
          << "," << file << "," << repeatSeconds << "," << extraNotice;
    Config->SetValorStr(section_, key, entry);

    auto& live = Config->TiempoReal;
    // With commas at both ends and between the lists, a search for ",12," finds only the whole
    // number and not the one inside ",112,".
    const DString listed = DString(",")
                           << live.Predefined_Alarms.d_str() << "," << live.Activated_Alarms.d_str() << ",";
    // Alarms of another section are never listed, nor is one without a limit. Nothing is taken off
    // the list here when the limits are switched off later.
    if (section_ != kSection || !HasLimit() || listed.strstr(DString(",") << key << ",") >= 0) return;
    DString activated = live.Activated_Alarms.d_str();
    if (!activated.View().ends_with(',')) activated.AddCommaSical();
    live.Activated_Alarms = activated << key << ",";
}

// ---- As an element

void TAlarmaCampo::Nom__Elemento(DString& text) { Nombre_Campo(field, text); }

TDibIG* TAlarmaCampo::GetIcon(int& index, TStringNomFitx&) {
    index = kIconAlarm;
    return nullptr;
}

TEnumTipoMagnitudes TAlarmaCampo::Magnitud_Campo(TEnumCampo property) const {
    // The `::` is needed: without it the method would call itself without end for the other
    // properties.
    return property == kMaximum || property == kMinimum ? MagnitudeOfLimits(field)
                                                        : ::Magnitud_Campo(property);
}

bool TAlarmaCampo::Retorna_Val_Campo_Global2(TEnumCampo property, TValCampo& value, TParamsRetValCampo& p) {
    if (property == kWatchedField) return Nombre_Campo(field, value.texto), true;
    if (property == CAMPO_AlarmSoundFile) return value.texto = sound.nom_fitx_ext(), true;
    // Must come before the table, which would give the number that a switched-off limit still
    // holds.
    if ((property == kMaximum && !maximumOn) || (property == kMinimum && !minimumOn))
        return value.texto = kNoValue, true;

    // Switches are given as 0 or 1. For a depth the minimum is the draught from the settings,
    // whatever `minimum` holds.
    const std::pair<TEnumCampo, double> numbers[] = {
        {CAMPO_AlarmMaximum, maximumOn},
        {kMaximum, maximum},
        {CAMPO_AlarmMinimum, minimumOn},
        {CAMPO_AlarmShallowWaterAlarm, minimumOn},
        {kMinimum, IsDepth() ? double(Config->TiempoReal.CaladoBarco) : minimum},
        {CAMPO_AlarmSound, soundOn},
        {CAMPO_AlarmRepeatAlarm, repeatSeconds > 0},
        {CAMPO_AlarmRepeatEverySeconds, repeatSeconds},
        {CAMPO_AlarmShowNotice, extraNotice},
    };
    const auto row = std::ranges::find(numbers, property, &std::pair<TEnumCampo, double>::first);
    if (row == std::end(numbers)) return false;
    value.valor = row->second;
    Prepara_String_Campo(property, value, p);
    return true;
}

bool TAlarmaCampo::Modifica_Campo_Global2(TEnumCampo property, TValCampo& value, DString&) {
    const bool on = value.valor != 0;
    if (property == CAMPO_AlarmMaximum) maximumOn = on;
    if (property == CAMPO_AlarmMinimum || property == CAMPO_AlarmShallowWaterAlarm) minimumOn = on;
    // The number comes in the user's unit and is kept in the metric one that Verifica compares
    // with.
    if (property == kMaximum) maximum = Unidades.Convierte_a_Metrico(value.valor, MagnitudeOfLimits(field));
    if (property == kMinimum) minimum = Unidades.Convierte_a_Metrico(value.valor, MagnitudeOfLimits(field));
    if (property == CAMPO_AlarmSound) soundOn = on;
    if (property == CAMPO_AlarmSoundFile) sound = value.texto;
    // Switching it on always starts from the usual interval; switching it off leaves 0, the mode
    // that tells once per crossing.
    if (property == CAMPO_AlarmRepeatAlarm) repeatSeconds = on ? kUsualRepeat : 0;
    if (property == CAMPO_AlarmRepeatEverySeconds) repeatSeconds = value.AsInteger();
    if (property == CAMPO_AlarmShowNotice) extraNotice = on;
    return true;
}

bool TAlarmaCampo::Retorna_Descripcion_Listas(DString& text) {
    Obten_String_Campos(text, Limits(), true);
    return true;
}

bool TAlarmaCampo::Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) {
    Pinta_Lista_Campos(dc, r, Limits());
    return true;
}

// What is listed follows the present switches, so the list must be asked for again after a change.
// With a minimum set and the sound on, the sound file and the repeat switch appear, and the
// interval only if that repeat is on.
void TAlarmaCampo::Obten_Campos_Props(TCampos& properties) {
    const bool repeats = HasLimit() && (soundOn || extraNotice);
    const std::pair<TEnumCampo, bool> shown[] = {
        {kWatchedField, true},
        {CAMPO_AlarmMaximum, true},
        {kMaximum, maximumOn},
        {IsDepth() ? CAMPO_AlarmShallowWaterAlarm : CAMPO_AlarmMinimum, true},
        {kMinimum, minimumOn},
        {CAMPO_AlarmSound, HasLimit()},
        {CAMPO_AlarmSoundFile, HasLimit() && soundOn},
        {CAMPO_AlarmRepeatAlarm, repeats},
        {CAMPO_AlarmRepeatEverySeconds, repeats && repeatSeconds > 0},
    };
    for (const auto& [property, wanted] : shown)
        if (wanted) properties.Anyade(property);
}

// The watched field is the key of the stored entry, and the minimum of a depth comes from the
// boat's settings, so neither is changed here.
bool TAlarmaCampo::Campo_Global_Editable(TEnumCampo property) const {
    return property != kWatchedField && !(property == kMinimum && IsDepth());
}

// Obten_Campos_Props lists the maximum for a depth too; this is what hides it.
bool TAlarmaCampo::Campo_Global_Visible(TEnumCampo property) const {
    return !IsDepth() ||
           (property != CAMPO_AlarmMaximum && property != kMaximum && property != CAMPO_AlarmMinimum);
}

int TAlarmaCampo::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (!(flags & CME_OnlyElement2)) return false;
    menu.Anyade_Comanda(CMD_Properties);
    return true;
}

// ---- The list

void TListaAlarmas::Vacia() { alarms.Vacia(); }

int TListaAlarmas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    const int before = children.Numero();
    // An alarm that was given no field yet has -1 and isn't shown.
    for (TAlarmaCampo& alarm : alarms)
        if (alarm.field > 0) children.Anyade(alarm);
    return children.Numero() - before;
}

bool TListaAlarmas::Busca_Elemento_GPS(const TElementoGPS& e) const {
    for (const TAlarmaCampo& alarm : alarms)
        if (&alarm == &e) return true;
    return &e == this;
}

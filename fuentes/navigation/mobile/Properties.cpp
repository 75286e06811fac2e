// What is said about a mobile: in its property sheet, in the settings, and by its sender.
#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "devices/TListaProtocolos.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "files/folders/SafePaths.h"
#include "navigation/mobile/MobileParts.h"

namespace {

constexpr const char* kSection = "Vehicles";
constexpr auto kTrackFileItem = CAMPO_TrackIcon3D;  // a mobile answers it with the file of its track
constexpr int kPrefixInFix = 7;
constexpr int kCalibratedLetters = 6;  // "Campo1"
// Each input registers a field, so this limits what a single fix can add.
constexpr int kMostInputs = 64;

// An id comes from outside, and becomes a key of the settings.
DString KeyOf(const DString& id) {
    DString key;
    // These characters have a meaning in a settings file, so "a=b;c" becomes "a_b_c". The cast
    // keeps letters beyond ASCII from counting as negative and being replaced.
    for (const char c : id.View()) key << (uint8_t(c) < ' ' || std::strchr("=[];", c) ? '_' : c);
    return key;
}

// "Campo1=Tank:0:0.5" gives that input a label, an offset and a factor.
void Calibrate(const DString& name, DString& label, TValCampo& value) {
    if (!name.View().starts_with("Campo")) return;
    DString stored;
    Config->GetValorStr("TiempoReal", "ParamsSorvat", stored);
    const TPalabrasStr entries(stored, "|");
    for (int i = 0; i < entries.Numero; i++) {
        DString key, calibration;
        // Entries without an assignment, or for another input, are passed over.
        if (!DString(entries[i]).Separa_Por_Asignacion(key, calibration) ||
            key.strncmp(name, kCalibratedLetters))
            continue;
        const TPalabrasStr parts(calibration, ":", -1, true);
        label = parts[0];
        // The factor comes first and then the offset: with "Tank:0:0.5" a reading of 40 becomes 40
        // * 0.5 + 0 = 20. The text is written anew, so that it agrees with the number.
        value.valor = value.valor * Datof(parts[2]) + Datof(parts[1]);
        value.texto = WithDecimalMark(DString() << value.valor);
    }
}

}  // namespace

// ---- The attributes text

void TDatosMovilMovingMap::Guarda_Atributos(DString& text) const {
    const auto item = [&](TEnumCampo field, const DString& value) {
        // Written as X, the number of the field, "=", the value and "*", which is the form
        // Lee_Atributos takes apart. Empty values are left out, so reading the text back doesn't
        // touch those fields.
        if (value.strlen()) text << "X" << int(field) << "=" << value << "*";
    };
    const TVolGPS* const track = Track_Grabacion;
    text << "A" << Id_Movil << "*";
    item(CAMPO_MobileAlias, Alias);
    item(CAMPO_MobileRegistration, Matricula);
    if (track) item(CAMPO_MobileTrackColour, DString() << track->color.color);
    item(CAMPO_MobileEmail, Email);
    item(CAMPO_MobileIcon, Nom_Icono.nom_fitx_ext());
    if (track) item(kTrackFileItem, track->nombre.nom_fitx_ext());
    if (track) item(CAMPO_MobileTrackVisible, track->bits.visible ? "1" : "0");
    item(CAMPO_Picture, Fichero_Foto);
    item(CAMPO_FleetChannel, Canal);
    item(CAMPO_Fleet, Flota);
}

// A sender never chooses a file to be read or written. The stored name of the track is that of an earlier
// day.
void TDatosMovilMovingMap::Lee_Atributos(const DString& item, bool fromFix) {
    // An item from the settings has one letter before the number of its field, one from a fix has
    // seven characters. The number is read up to the "=".
    const DString rest = item.SubString(fromFix ? kPrefixInFix : 1);
    const int equals = rest.strchr('=');
    // The id, which Guarda_Atributos writes first, is skipped: it was the key under which the text
    // was found.
    if (equals < 0 || (!fromFix && item[0] == 'A')) return;
    const DString value = rest.SubString(equals + 1);
    TVolGPS* const track = Track_Grabacion;
    switch (rest.atoi()) {
        case CAMPO_Picture:
            // Only the settings may name a picture. The value -1 tells Modifica_Campo_Global2 that
            // it is being read, so that it isn't saved again halfway through the reading.
            if (DString error; !fromFix) {
                TValCampo picture(-1, value, nullptr);
                Modifica_Campo_Global2(CAMPO_Picture, picture, error);
            }
            break;
        case CAMPO_FleetChannel:
            Canal = value;
            break;
        case CAMPO_Fleet:
            Flota = value;
            break;
        case CAMPO_MobileIcon:
            // Any folders are taken off, so that a sender can't point outside the places where
            // icons are looked for.
            Nom_Icono = value.strlen() ? PlainFileName(value.View()) : value;
            break;
        case CAMPO_MobileAlias:
            Alias = value;
            if (track) track->SetPiloto(value);
            break;
        case CAMPO_MobileRegistration:
            Matricula = value;
            break;
        case CAMPO_MobileEmail:
            Email = value;
            break;
        case CAMPO_MobileTrackColour:
            if (track) track->color = uint32_t(value.atoi64());
            // Read as 64 bits, since an unsigned colour can be larger than an int.
            break;
        case CAMPO_MobileTrackVisible:
            if (track) track->bits.visible = value.atoi() & 1;
            break;
    }
}

void TDatosMovilMovingMap::Guarda_Atributos_F() const {
    // The primary mobile isn't kept in this section. Its icon and nickname have settings of their
    // own.
    if (EsPrimario()) return;
    DString text;
    Guarda_Atributos(text);
    Config->SetValorStr(kSection, KeyOf(Id_Movil), text);
}

void TDatosMovilMovingMap::Lee_Atributos_F() {
    if (EsPrimario()) return;
    DString text;
    Config->GetValorStr(kSection, KeyOf(Id_Movil), text);
    const TPalabrasStr items(text, "*");
    // The piece after the last "*" is empty, has no "=" and is ignored.
    for (int i = 0; i < items.Numero; i++) Lee_Atributos(items[i], false);
}

void TDatosMovilMovingMap::LeeAtributosEntradasGPS(const TDatosGPSActual& fix) {
    // The new fix replaces the old one whole, which also ends the invalid state that IsBad may
    // have set. Attributes, message and inputs are different: when they are empty, the earlier
    // ones stay.
    Ultimo_Fix = fix;
    if (fix.Atributos.strlen()) {
        const TPalabrasStr items(fix.Atributos, "*");
        for (int i = 0; i < items.Numero; i++) Lee_Atributos(items[i], true);
    }
    if (fix.Mensaje.strlen()) Ultimo_Mensaje = fix.Mensaje;
    if (fix.Entradas.strlen()) Lee_Entradas(fix.Entradas);
}

void TDatosMovilMovingMap::Lee_Entradas(const DString& text) {
    const TPalabrasStr items(text, ";");
    for (int i = 0; i < std::min(items.Numero, kMostInputs); i++) {
        DString name, reading, error;
        if (!DString(items[i]).Separa_Por_Asignacion(name, reading)) continue;
        // The name serves as the label unless Calibrate finds a better one.
        DString label = name;
        TValCampo value(reading.atoi(), reading, nullptr);
        Calibrate(name, label, value);
        // Made with the first input, so it stays null for a mobile that never sent one, and the
        // property sheet has to test for that.
        if (!Campos_Extra) Campos_Extra = std::make_unique<TDatosExtraCampos>(nullptr);
        Campos_Extra->Modifica_Campo_Global2(RegistraCampo(name, label, MAG_Scalar, OBJ_Mobile, -1, 1), value,
                                             error);
    }
}

// ---- The property sheet

void TDatosMovilMovingMap::Obten_Campos_Props(TCampos& fields) {
    const auto add = [&](std::initializer_list<TEnumCampo> list) {
        for (const TEnumCampo field : list) fields.Anyade(field);
    };
    add({CAMPO_FleetId, CAMPO_MobileAlias, CAMPO_MobileIcon, CAMPO_MobileEmail, CAMPO_MobileRegistration,
         CAMPO_MobileTrackColour, CAMPO_MobileTrackVisible, CAMPO_Address2, CAMPO_FleetAprsMessage,
         CAMPO_Coordinates, CAMPO_LiveAltitude, CAMPO_TripDistance, CAMPO_Speed, CAMPO_NavAverageSpeed,
         CAMPO_NavAverageSpeedInMovement, CAMPO_HighestSpeed, CAMPO_NumberOfPoints});
    if (!EsPrimario()) add({CAMPO_FleetTimeSinceLastPosition});
    add({CAMPO_Duration, CAMPO_TimeInMovement, CAMPO_StoppedTime, CAMPO_TrackStart, CAMPO_TrackEnd,
         CAMPO_FleetTimeOfLastPositionUtc, CAMPO_FleetTimeOfLastPosition});
    if (Campos_Extra) Campos_Extra->Obten_Campos_Props(fields);
    if (Registro.EsVarnoGPS_Vuz())
        add({CAMPO_SeaApparentCourse, CAMPO_SeaLogSpeed, CAMPO_SeaWaterTemperature, CAMPO_SeaDepth,
             CAMPO_SeaApparentWindSpeed, CAMPO_SeaApparentWindDirection, CAMPO_SeaBoatWindPicture});
    add({kTrackFileItem, CAMPO_Picture});
    if (EsModoProto()) add({CAMPO_FleetChannel});
}

bool TDatosMovilMovingMap::Campo_Global_Editable(TEnumCampo field) const {
    // For other mobiles these two come from the sender or the settings and can't be edited here.
    if (field == CAMPO_MobileRegistration || field == CAMPO_MobileEmail) return EsPrimario();
    return field == CAMPO_Picture || field == CAMPO_FleetChannel || field == CAMPO_Fleet ||
           field == CAMPO_MobileIcon || field == CAMPO_MobileAlias || field == CAMPO_MobileTrackColour ||
           field == CAMPO_MobileTrackVisible;
}

bool TDatosMovilMovingMap::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    // Only the icon has a list of its own; the rest is left to the base class.
    if (field != CAMPO_MobileIcon) return TElementoGPS::Get_Lista_Campo(dc, field, choices);
    CacheBMP->Get_Lista_Iconos_Pointers(choices, true);
    return true;
}

bool TDatosMovilMovingMap::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    auto& live = Config->TiempoReal;
    TVolGPS* const track = Track_Grabacion;
    switch (int(field)) {
        case CAMPO_Picture:
            Fichero_Foto = value.texto;
            Foto = std::make_unique<TDibIGformat>();
            // If the picture can't be read there is none in memory, but its file name is kept.
            if (DString ignored; !Foto->Lee(Fichero_Foto, ignored)) Foto.reset();
            // Lee_Atributos passes -1 for this. Going on would save the attributes while they are
            // still being read.
            if (value.valor < -0.5) return true;  // it has just been read from the settings
            break;
        case CAMPO_MobileIcon:
            // GetIconName_2D ignores Nom_Icono for the primary mobile, so its choice has to go
            // into the settings to have an effect.
            if (EsPrimario())
                (Tipo_Movil == MOBILE_Player ? live.Nom_Bitmap_MovingMapAnim : live.Nom_Bitmap_MovingMap2) =
                    value.texto;
            Nom_Icono = value.texto;
            Init_Bitmaps();
            break;
        case CAMPO_MobileAlias:
            if (EsPrimario()) Config->GPRS.GPRS_Sending_Nick = value.texto;
            [[fallthrough]];
        case CAMPO_FleetChannel:
        case CAMPO_Fleet:
        case CAMPO_MobileRegistration:
        case CAMPO_MobileEmail:
            // Takes the same way as a stored item, so that whatever goes with a field, such as the
            // track's pilot for an alias, is done in one place.
            Lee_Atributos(DString("X") << int(field) << "=" << value.texto, false);
            break;
        case CAMPO_MobileTrackColour:
            if (track) track->color = uint32_t(int64_t(value.valor));
            break;
        case CAMPO_MobileTrackVisible:
            if (track) track->bits.visible = value.valor > 0.5;
            break;
        default:
            // Other fields leave before the saving and sending below.
            return true;
    }
    Guarda_Atributos_F();
    if (!EsModoProto() || !fleet.EsActivoAmigos()) return true;
    // The change has already been made and saved, so a failure to send it only fills in the error
    // text and the answer is still true.
    try {
        TPuertoCom port;
        LProtocolos->Actual_Num_Puerto(PORT_Friends)->Guarda_Props_Movil(*this, port);
    } catch (const TErrorPr& failure) {
        error = failure.message;
    }
    return true;
}

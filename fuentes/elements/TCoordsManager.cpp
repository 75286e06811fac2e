#include "elements/TCoordsManager.h"

#include <algorithm>
#include <cmath>

#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"

static TCoordsManager* global = nullptr;
static constexpr float metros_direccion = 100;

TCoordsManager::TCoordsManager() { fuente_.Create("Tahoma", 18, 1, false); }
TCoordsManager::~TCoordsManager() { global = nullptr; }

TCoordsManager* TCoordsManager::GetGlobalCoordsManager(TPuntoCoord& punto, TElementoGPS* padre, bool editable,
                                                       bool con_altitud) {
    if (!global) global = new TCoordsManager;
    const TNumeroElem propietario = Numero_Elemento(padre);
    if (propietario != global->propietario_) global->punto_ = nullptr;
    global->propietario_ = propietario;
    global->padre = padre;
    global->SetCoords(punto, editable, con_altitud);
    return global;
}

void TCoordsManager::SetCoords(TPuntoCoord& punto, bool editable, bool con_altitud) {
    const auto& coords = Config->Coordenadas;
    editable_ = editable;
    con_altitud_ = con_altitud;
    if (punto_ == &punto && datum_ajuste_ == coords.DatumDisplay) return Calcula_CoordD();
    punto_ = &punto;
    proyectado_ = {};
    proyectado_ok_ = false;
    proyeccion_.Set_Proyeccion(EProyeccion(coords.Sistema.GetValor()));
    datum_display_ = datum_ajuste_ = datum_ = coords.DatumDisplay;
    modo_grados_ = coords.Modo_Grados_Min_Seg;
    nombre = PtrIdiomaDef->DudazUZI[21];  // "Coordinates"
    x_ = y_ = "";
    RecalculaZona();
    Actu_Datum_Por_Proy();
}

// The owner may be gone, or have moved with the position in it.
TElementoGPS* TCoordsManager::GetPadre() {
    TElementoGPS* e = Elemento_Numerado(propietario_);
    if (propietario_ && e != padre) punto_ = nullptr;
    return padre = e;
}

TPuntoCoord* TCoordsManager::Punto() {
    GetPadre();
    return punto_;
}

// ---- Between the position, its copy on the datum shown, and projected coordinates

void TCoordsManager::Calcula_CoordD() {
    const TPuntoCoord* p = Punto();
    if (!p) return;
    punto_datum_ = *p;
    punto_datum_.Convierte_Datum(-1, datum_);
}

void TCoordsManager::AntiCalcula_CoordD() {
    TPuntoCoord* p = Punto();
    if (!p) return;
    *p = punto_datum_;
    p->Convierte_Datum(datum_, -1);
}

void TCoordsManager::Calc_puntproy() {
    proyectado_ok_ =
        punto_datum_.Rellenado() && proyeccion_.Coords_a_ProyZona(punto_datum_, proyectado_, datum_);
    if (proyectado_ok_) zona_ = proyectado_.zona;
}

bool TCoordsManager::Lee_puntproy() {
    if (!proyeccion_.ProyZona_a_Coords(proyectado_, punto_datum_, datum_)) return false;
    AntiCalcula_CoordD();
    return true;
}

void TCoordsManager::RecalculaZona() {
    const TPuntoCoord* p = Punto();
    if (p && p->Rellenado())
        proyeccion_.SetZonaOptima(*p);
    else if (zona_.strlen())
        proyeccion_.Set_Zona_UTM(TZona(zona_));
}

void TCoordsManager::Actu_Datum_Por_Proy() {
    const int preferido = proyeccion_.Datum_Preferido();
    datum_ = preferido >= 0 ? preferido : datum_display_;
    Calcula_CoordD();
}

// ---- Texts

DString TCoordsManager::StrTipoGrados(int modo) {
    enum { Degrees, Minutes, Seconds };
    const char* grado = PtrIdiomaDef->DudazUZI[97];  // "°"
    switch (modo) {
        case Degrees:
            return "dd.dddddd";
        case Minutes:
            return DString("dd") << grado << " mm.mmm'";
        case Seconds:
            return DString("dd") << grado << " mm'ss.s";
        default:
            return "gr, France Decimal Degrees";
    }
}

DString TCoordsManager::StrNorteSur(int norte) {
    return norte ? DString("N (") << PtrIdiomaDef->DudazUZI[130] << ")"   // "North"
                 : DString("S (") << PtrIdiomaDef->DudazUZI[131] << ")";  // "South"
}

// ---- Fields

void TCoordsManager::Obten_Campos_Props(TCampos& campos) {
    const TPuntoCoord* p = Punto();
    const TProyeccionVirtual* def = proyeccion_.Definicion();
    if (!p || !def) return;
    const bool grados = proyeccion_.Get_Proyeccion() == PROY_LatLon, un_texto = def->Usa_Coords_Str();
    DString direccion;
    const struct {
        int campo;
        bool hay;
    } todos[] = {
        {CAMPO_CoordLatitude, grados},
        {CAMPO_CoordLongitude, grados},
        {CAMPO_CoordText, un_texto},
        {CAMPO_CoordX, !grados && !un_texto},
        {CAMPO_CoordY, !grados && !un_texto},
        {CAMPO_CoordProjection, true},
        {CAMPO_CoordDatum, true},
        {CAMPO_CoordFormatOfDegrees, grados},
        {CAMPO_CoordZone, def->Usa_Str_Zonas() && !un_texto},
        {CAMPO_CoordNorthernHemisphere, def->Usa_NS_Zona() && !un_texto},
        {CAMPO_CoordAltitude, con_altitud_},
        {CAMPO_CoordAddress, Direccion && Direccion(*p, metros_direccion, direccion) && direccion.strlen()},
    };
    for (const auto& c : todos)
        if (c.hay) campos.Anyade(TEnumCampo(c.campo));
}

void TCoordsManager::Pon_Metros(TValCampo& val, double metros, const DString& escrito) const {
    if (!proyectado_ok_) {
        val.texto = escrito;
        return;
    }
    val.valor = metros;
    val.texto.Dsprintf("%.*f", std::clamp(Config->Coordenadas.Precision_Display.GetValor(), 0, 10), metros);
}

bool TCoordsManager::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p) {
    if (!Punto()) return false;
    switch (int(campo)) {
        case CAMPO_CoordX:
        case CAMPO_CoordY:
            Calc_puntproy();
            if (campo == CAMPO_CoordX)
                Pon_Metros(val, proyectado_.x, x_);
            else
                Pon_Metros(val, proyectado_.y, y_);
            return true;
        case CAMPO_CoordProjection:
            val.valor = proyeccion_.Get_Proyeccion();
            val.texto = proyeccion_.Nombre_Trad();
            return true;
        case CAMPO_CoordDatum:
            val.valor = datum_;
            Datums->Obten_Str(val.texto, datum_);
            return true;
        case CAMPO_CoordZone:
            Calc_puntproy();
            val.texto = proyectado_ok_ ? zona_ : DString();
            return true;
        case CAMPO_CoordNorthernHemisphere:
            Calc_puntproy();
            val.valor = proyectado_.norte;
            val.texto = StrNorteSur(proyectado_.norte);
            return true;
        case CAMPO_CoordLatitude:
        case CAMPO_CoordLongitude: {
            TPuntoGrados g(punto_datum_.Lon(), punto_datum_.Lat());
            if (!punto_datum_.Rellenado() || !g.Verifica_NoAberrante()) g = TPuntoGrados(0, 0);
            if (campo == CAMPO_CoordLatitude)
                val.valor = g.y, g.A_Str_Y(val.texto, modo_grados_);
            else
                val.valor = g.x, g.A_Str_X(val.texto, modo_grados_);
            return true;
        }
        case CAMPO_CoordAltitude:
            val.valor = punto_->alt;
            Prepara_String_Campo(campo, val, p);
            return true;
        case CAMPO_CoordAddress:
            return Direccion && Direccion(*punto_, metros_direccion, val.texto);
        case CAMPO_CoordFormatOfDegrees:
            val.valor = modo_grados_;
            val.texto = StrTipoGrados(modo_grados_);
            return true;
        case CAMPO_CoordText:
            Calc_puntproy();
            val.valor = 0;
            if (!proyectado_ok_ || !proyeccion_.Proy_a_Str(proyectado_, val.texto)) val.texto = x_;
            return true;
        default:
            return false;
    }
}

bool TCoordsManager::Cambia_Grados(bool latitud, const TValCampo& val, DString& error) {
    double grados = val.valor;
    bool es_latitud = latitud;
    if (val.texto.strlen() && !TPuntoGrados::Lee_Coord(val.texto, es_latitud, grados, error)) return false;
    if (es_latitud != latitud || !(std::abs(grados) <= (latitud ? 90 : 180))) {
        error = PtrIdiomaDef->DudazUZI[370];  // "Latitudes lie between 90° north and..."
        return false;
    }
    (latitud ? punto_datum_.lat : punto_datum_.lon) = TruncInt(grados * 5965232.355555556);
    if (!latitud && !punto_datum_.Rellenado()) punto_datum_.lat = 0;
    AntiCalcula_CoordD();
    return true;
}

bool TCoordsManager::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString& error) {
    if (!Punto()) return false;
    const TPuntoCoord antes = *punto_;
    switch (int(campo)) {
        case CAMPO_CoordX:
        case CAMPO_CoordY:
            (campo == CAMPO_CoordX ? proyectado_.x : proyectado_.y) = val.valor;
            (campo == CAMPO_CoordX ? x_ : y_) = val.texto.strlen() ? val.texto : DString() << val.valor;
            Lee_puntproy();
            break;
        case CAMPO_CoordProjection:
            proyeccion_.Set_Proyeccion(EProyeccion(TruncInt(val.valor)));
            RecalculaZona();
            Actu_Datum_Por_Proy();
            break;
        case CAMPO_CoordDatum:
            if (!Datums->Existe(TruncInt(val.valor)) || val.valor < 0) return false;
            datum_display_ = datum_ = TruncInt(val.valor);
            Calcula_CoordD();
            break;
        case CAMPO_CoordZone:
            zona_ = val.texto.strlen() ? val.texto : DString().itoa(TruncInt(val.valor + 0.00001));
            proyectado_.zona = zona_;
            proyeccion_.Set_Zona_UTM(TZona(zona_));
            Lee_puntproy();
            break;
        case CAMPO_CoordNorthernHemisphere: {
            TZona zona(zona_);
            zona.Set_Letra_NS(val.valor != 0 ? 'N' : 'S');
            proyectado_.norte = val.valor != 0;
            proyectado_.zona = zona_ = zona.Str();
            proyeccion_.Set_Zona_UTM(zona);
            Lee_puntproy();
            break;
        }
        case CAMPO_CoordLatitude:
        case CAMPO_CoordLongitude:
            if (!Cambia_Grados(campo == CAMPO_CoordLatitude, val, error)) return false;
            break;
        case CAMPO_CoordAltitude:
            punto_datum_.alt = float(val.valor);
            AntiCalcula_CoordD();
            break;
        case CAMPO_CoordFormatOfDegrees:
            modo_grados_ = std::clamp(TruncInt(val.valor), 0, 3);
            Config->Coordenadas.Modo_Grados_Min_Seg = modo_grados_;
            break;
        case CAMPO_CoordText:
            if (!proyeccion_.Str_a_Proy(val.texto, proyectado_)) break;
            x_ = val.texto;
            Lee_puntproy();
            break;
        default:
            return false;
    }
    const bool cambiado = !(antes == *punto_) || antes.alt != punto_->alt;
    if (TElementoGPS* e = cambiado ? GetPadre() : nullptr) e->TeModifique();
    return true;
}

// Some only say how the position is shown.
int TCoordsManager::PuedeEmpilarPropUndo(TEnumCampo campo) {
    enum { KeepsNothing = 0, KeepsTheParent = 3 };
    const int id = campo;
    return id == CCO_Proyeccion || id == CCO_Datum || id == CCO_Grados ? KeepsNothing : KeepsTheParent;
}

bool TCoordsManager::Campo_Global_Editable(TEnumCampo campo) const {
    return editable_ && campo != CAMPO_CoordAddress;
}

bool TCoordsManager::Get_Lista_Campo(IDCcoord*, TEnumCampo campo, VectorP<TValCampo>& valores) {
    switch (int(campo)) {
        case CAMPO_CoordProjection:
            for (int i = 0; i < ListaProyecciones->Numero(); i++)
                if (ListaProyecciones->Proyeccion_Con_Sistema_Publico(i))
                    valores.Anyade(new TValCampo(ListaProyecciones->GetEProyeccion(i),
                                                 ListaProyecciones->NomProyeccion(i), nullptr));
            return true;
        case CAMPO_CoordDatum:
            Datums->Get_Lista(valores);
            return true;
        case CAMPO_CoordNorthernHemisphere:
            for (const int norte : {1, 0}) valores.Anyade(new TValCampo(norte, StrNorteSur(norte), nullptr));
            return true;
        case CAMPO_CoordFormatOfDegrees:
            for (int i = 0; i < 4; i++) valores.Anyade(new TValCampo(i, StrTipoGrados(i), nullptr));
            return true;
        default:
            return false;
    }
}

TEnumTipoMagnitudes TCoordsManager::Magnitud_Campo(TEnumCampo campo) const {
    const TProyeccionVirtual* def = proyeccion_.Definicion();
    if (campo == CAMPO_CoordZone && def && def->Usa_Str_Zonas() == 2) return MAG_Nula;
    return TElementoGPS::Magnitud_Campo(campo);
}

bool TCoordsManager::Incre_Extremos(TRectCoord& r) {
    if (!Punto()) return false;
    r.Incrementa(*punto_);
    return true;
}

void TCoordsManager::TeModifique(TeModifiqueParam*) { Calcula_CoordD(); }

// ---- Painting

static bool Pintado(int campo) {
    return campo == CAMPO_CoordX || campo == CAMPO_CoordY || campo == CAMPO_CoordLatitude ||
           campo == CAMPO_CoordLongitude;
}

bool TCoordsManager::HayPintaPropiedad(TEnumCampo campo) {
    return Pintado(campo) || TElementoGPS::HayPintaPropiedad(campo);
}

// Numbers stand on the right. The last metres are blue, as on the edge of a map.
bool TCoordsManager::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& fondo, TColorIG& tinta,
                                    TEnumCampo campo, TValCampo* val, bool con_texto) {
    if (!Pintado(campo)) return TElementoGPS::PintaPropiedad(idc, r, fondo, tinta, campo, val, con_texto);
    TValCampo propio;
    if (!val) {
        Retorna_Val_Campo_Global1(campo, propio, false, false);
        val = &propio;
    }
    TRectIG celda = r;
    celda.right = std::min(r.right, r.left + 130);
    idc.SetFont(fuente_);
    DString derecha = val->texto;
    if (campo == CAMPO_CoordX || campo == CAMPO_CoordY) {
        const int punto = derecha.strchr('.');
        const int azules = Config->Coordenadas.Proyection_Blue_Nums;
        const int desde = std::max(0, (punto < 0 ? derecha.strlen() : punto) - azules);
        const DString izquierda = derecha.SubString(0, desde);
        derecha = derecha.SubString(desde);
        idc.SetTextColor(TColoresIG::LtBlue);
        const int ancho = idc.GetTextExtent(derecha).cx;
        idc.DrawTextA(derecha, celda, TextFormat::Right);
        celda.right -= ancho + 1;
        derecha = izquierda;
    }
    idc.SetTextColor(tinta);
    idc.DrawTextA(derecha, celda, TextFormat::Right);
    return true;
}

// Rows of the language, coordinates and datums, and filters of tracks.
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/math/Rounding.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "tracks/fields/CategoryFilters.h"
#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/options/SpecialRows.h"

// ---- Languages

static DString Nombre_Idioma(int n) {
    DString name = TIdiomaDef::Nombre_Idioma(n);
    // Cuts the name at the first '|', so "Abc|Def" becomes "Abc"; a name without that sign is kept
    // whole.
    if (const int end = name.strchr('|'); end >= 0) name = name.SubString(0, end);
    name.Elimina_Caracter_Todos('&');
    // 65001 is the Windows number of the UTF-8 code page.
    name.SetCodepage(65001);
    return name;
}

static bool ListLanguages(VectorP<TValCampo>& values) {
    // Languages whose name comes out empty are left out, but the others keep their own index as
    // value. If language 2 has no name, the list holds 0, 1, 3, so a place in the list must not be
    // taken for a language number.
    for (int i = 0; i < TIdiomaDef::Numero_Idiomas(); i++)
        if (const DString name = Nombre_Idioma(i); name.strlen())
            values.Anyade(new TValCampo(i, name, nullptr));
    return true;
}

static bool Cambia_Idioma(TCampoConfigRaro& f, TValCampo& val, DString&) {
    const int language = TruncInt(val.valor);
    // Picking the present language again counts as success, but spares the view a change of
    // language.
    if (language == Config->General.num_idioma) return true;
    Config->General.num_idioma = language;
    // The setting is already stored here, so without a view the choice is still kept.
    if (f.visor) f.visor->Cambia_Idioma(language);
    return true;
}

// ---- Projections, by the number of their kind

static bool ListProjections(VectorP<TValCampo>& values) {
    // The value of each entry is the kind of the projection, not its index i, because the settings
    // keep the kind and SetProjection looks it up by kind.
    for (int i = 0; i < ListaProyecciones->Numero(); i++)
        if (ListaProyecciones->Proyeccion_Con_Sistema_Publico(i))
            values.Anyade(new TValCampo(ListaProyecciones->GetEProyeccion(i),
                                        ListaProyecciones->NomProyeccion(i), nullptr));
    return true;
}

// Fills in both number and name for the two projection rows. A kind that the list does not know
// still gives its number, while the text stays as it came.
static void SetProjection(TValCampo& val, int type) {
    val.valor = type;
    if (const TProyeccionVirtual* p = ListaProyecciones->Proyeccion_Tipo(EProyeccion(type)))
        val.texto = p->Nombre_Trad();
}

static bool ChangeSystem(TCampoConfigRaro& f, TValCampo& val, DString&) {
    const int type = TruncInt(val.valor);
    Config->Coordenadas.Sistema = type;
    // A new system also brings its own datum, replacing the display datum chosen before. A
    // negative preferredDatum becomes 0, so -1 is stored as 0. If the kind is not found, the datum
    // stays as it is.
    if (const TProyeccionVirtual* p = ListaProyecciones->Proyeccion_Tipo(EProyeccion(type)))
        Config->Coordenadas.DatumDisplay = std::max(p->preferredDatum, 0);
    if (f.visor) f.visor->Invalidate(nullptr);
    return true;
}

// ---- Datums, by name

static bool ListDatums(TCampoConfigRaro&, VectorP<TValCampo>& values) {
    Datums->Get_Lista(values);
    return true;
}

// Receivers, and the programs that read our tracks and waypoints, know only those that are everywhere alike.
static bool ListSharedDatums(TCampoConfigRaro& row, VectorP<TValCampo>& list) {
    // Starts from the full list and takes out what does not fit, so both lists show the remaining
    // datums in the same order.
    ListDatums(row, list);
    // Runs from the last entry to the first, because removing entry i moves only those behind it,
    // which have been looked at already. Going forward would skip the entry after each one
    // removed. A datum stays when EverywhereAlike gives back its own number.
    for (int i = list.Numero(); i--;)
        if (const int datum = TruncInt(list[i].valor); Datums->EverywhereAlike(datum) != datum)
            list.Elimina(i);
    return true;
}

// -1, with the reason, when there is none of that name.
static int ChosenDatum(const DString& name, DString& error) {
    // The three datum rows go through here, so that a wrong name is refused with the same message,
    // and a good one enters the recent datums, whichever row it was chosen in.
    const int datum = Datums->Obten_Datum_Str(name);
    // This refusal leaves error empty: picking the dividing line is no mistake to report, but it
    // must not change a datum either.
    if (name[0] == '-') return -1;  // the line below the recent ones
    // "Unknown datum: "
    if (datum < 0)
        error << PtrIdiomaDef->DudazUZI[56] << name;
    else
        Config->Files.Recent_Datums.Nuevo_Archivo(name);
    return datum;
}

// With a view, the change goes through it and is followed by a repaint; without one, the setting
// is written directly.
static bool Cambia_Datum_Display(TCampoConfigRaro& f, TValCampo& val, DString& error) {
    const int datum = ChosenDatum(val.texto, error);
    if (datum < 0) return false;
    // The comma makes this return true whatever was assigned. Returning the assignment itself
    // would report failure for datum 0.
    if (!f.visor) return Config->Coordenadas.DatumDisplay = datum, true;
    f.visor->Cambia_Datum_Display(datum);
    f.visor->Invalidate(nullptr);
    return true;
}

// Works as Cambia_Datum_Display does, but leaves it to the view to do whatever follows from the
// new datum: no repaint is asked for here.
static bool Cambia_Datum_Interno(TCampoConfigRaro& f, TValCampo& val, DString& error) {
    const int datum = ChosenDatum(val.texto, error);
    if (datum < 0) return false;
    if (f.visor)
        f.visor->Cambia_Datum_Interno(datum);
    else
        Config->Coordenadas.Datum = datum;
    return true;
}

static bool ChangePortDatum(TCampoConfigRaro& f, TValCampo& val, DString& error) {
    const int datum = ChosenDatum(val.texto, error);
    if (datum < 0) return false;
    // f.aux is the index of the port that the row belongs to. The ports are saved at once by their
    // own Guarda, whereas the other changes of settings here are just assigned.
    Config->puertos[f.aux].datum = datum;
    Config->puertos.Guarda();
    return true;
}

// ---- Filters of tracks by category

static bool ChangeFilter(TCampoConfigRaro& f, TValCampo& val, DString&) {
    // CategoryFilter gives a reference to the stored filter, so this assignment changes the
    // setting itself. f.aux tells which category field is meant, and -1 lets any value through.
    CategoryFilter(TEnumCampo(f.aux)) = TruncInt(val.valor);  // 0: the language
    // Without a view, or with one that has no document, there is nothing to refresh, and storing
    // the filter is enough.
    if (!f.visor || !f.visor->DatosC) return true;
    // Cleared before the change is announced, so that whatever answers the announcement does not
    // find the old lists.
    f.visor->Datos().ClearManagerFiles();  // they list other tracks
    f.visor->Datos_Modificados(nullptr);
    return true;
}

// The -1 here is the number that the filter rows compare with when they choose the text to show.
// It cannot clash with a language, as those are numbered from 0.
static void AddAny(VectorP<TValCampo>& values) {
    values.Anyade(new TValCampo(-1, PtrIdiomaDef->Vuelos[253], nullptr));  // "Any"
}

static bool LanguageFilterValue(TCampoConfigRaro&, TValCampo& val, bool) {
    const int language = CategoryFilter(CAMPO_CategoryLanguage);
    // The number is handed over as it is, but -1 must not reach Nombre_Idioma, since it is no
    // index of a language. Hence the choice in the next line.
    val.valor = language;
    val.texto = language == -1 ? DString(PtrIdiomaDef->Vuelos[253]) : Nombre_Idioma(language);  // "Any"
    return true;
}

// Each row is given four functions in this order: one that lists the choices, one that reads the
// present value, one that changes it, and a last one, which stays empty for the rows here. They
// read Config when called, so a row shows the setting as it is at that moment.
void LanguageAndCoordinateRows(OptionRows& rows) {
    rows[ROW_Language] = {[](TCampoConfigRaro&, auto& values) { return ListLanguages(values); },
                          [](TCampoConfigRaro&, TValCampo& val, bool) {
                              val.valor = Config->General.num_idioma;
                              val.texto = Nombre_Idioma(Config->General.num_idioma);
                              return true;
                          },
                          Cambia_Idioma, nullptr};
    // This row and the primary projection share their list and SetProjection. They differ in what
    // a change does: only this one touches the display datum.
    rows[ROW_CoordinateSystem] = {[](TCampoConfigRaro&, auto& values) { return ListProjections(values); },
                                  [](TCampoConfigRaro&, TValCampo& val, bool) {
                                      SetProjection(val, Config->Coordenadas.Sistema);
                                      return true;
                                  },
                                  ChangeSystem, nullptr};
    rows[ROW_PrimaryProjection] = {[](TCampoConfigRaro&, auto& values) { return ListProjections(values); },
                                   [](TCampoConfigRaro&, TValCampo& val, bool) {
                                       // This setting is text that holds the number of the kind,
                                       // so it is turned into a number here and back into text on
                                       // a change: kind 7 is kept as "7".
                                       SetProjection(val, Config->Mapa.PrimaryProjection.d_str().atoi());
                                       return true;
                                   },
                                   [](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                       Config->Mapa.PrimaryProjection = DString().itoa(TruncInt(val.valor));
                                       if (f.visor) f.visor->Invalidate(nullptr);
                                       return true;
                                   },
                                   nullptr};
    rows[ROW_DisplayDatum] = {ListDatums,
                              [](TCampoConfigRaro&, TValCampo& val, bool) {
                                  val.valor = Config->Coordenadas.DatumDisplay;
                                  // The text is asked of the datum list and not looked up from the
                                  // number above, so the two come from separate sources.
                                  val.texto = Datums->Indica_Datum_Usado_Display();
                                  return true;
                              },
                              Cambia_Datum_Display, nullptr};
    rows[ROW_InternalDatum] = {ListSharedDatums,
                               [](TCampoConfigRaro&, TValCampo& val, bool) {
                                   val.valor = Config->Coordenadas.Datum;
                                   val.texto = Datums->Indica_Datum_Usado_Internal();
                                   return true;
                               },
                               Cambia_Datum_Interno, nullptr};
    rows[ROW_PortDatum] = {ListSharedDatums,
                           [](TCampoConfigRaro& f, TValCampo& val, bool) {
                               const int datum = Config->puertos[f.aux].datum;
                               // A port whose datum is not in the list leaves val as it came, yet
                               // the row still counts as read.
                               if (!Datums->Existe(datum)) return true;
                               val.valor = datum;
                               Datums->Obten_Str(val.texto, datum);
                               return true;
                           },
                           ChangePortDatum, nullptr};
    rows[ROW_LanguageFilter] = {[](TCampoConfigRaro&, auto& values) {
                                    // Added before the languages so that "Any" stands at the top
                                    // of the list.
                                    AddAny(values);
                                    return ListLanguages(values);
                                },
                                LanguageFilterValue, ChangeFilter, nullptr};
    rows[ROW_CategoryFilter] = {
        [](TCampoConfigRaro& f, auto& values) {
            AddAny(values);
            // f.aux picks the category field, so one definition serves the filters of several
            // fields.
            TCategoria(TEnumCampo(f.aux)).Get_Lista_Campo(values);
            return true;
        },
        [](TCampoConfigRaro& f, TValCampo& val, bool) {
            const int category = CategoryFilter(TEnumCampo(f.aux));
            val.valor = category;
            // "Any" is set beforehand and replaced when a category is chosen. The test for -1
            // keeps that number from being handed on as a category.
            val.texto = PtrIdiomaDef->Vuelos[253];  // "Any"
            if (category != -1)
                TCategoria(TEnumCampo(f.aux), char(category), true).Get_Descripcion(val.texto);
            return true;
        },
        ChangeFilter, nullptr};
}

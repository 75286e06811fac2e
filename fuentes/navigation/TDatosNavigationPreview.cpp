/*
 * Gives the navigation preview its title, its list of fields and their values. The mobile in
 * movil, which may be null, decides the title and the fields, while the values are asked of padre.
 * The document creates the element on the first request and hands out the same one afterwards.
 */
#include "navigation/TDatosNavigationPreview.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"

// A training leads nowhere.
void TDatosNavigationPreview::Nom__Elemento(DString& text) {
    TValCampo training;
    const bool trains = movil && movil->GetTrainingCampo() != TEnumCampo{} && !movil->Navegacion_Activada();
    if (trains && movil->Retorna_Val_Campo_Global1(CAMPO_NavNavigatingTo, training, false, false))
        text = training.texto;
    else
        text = PtrIdiomaDef->Menu[1082];  // "Navigation preview"
}

void TDatosNavigationPreview::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_NavNavigatingTo);
    // Without a mobile the goal is CAMPO_None, which keeps the later movil-> from being reached
    // with null. Goals other than time and distance add the distance only while navigation is
    // activated, and energy never does.
    const TEnumCampo goal = movil ? movil->GetTrainingCampo() : CAMPO_None;
    if (goal == CAMPO_TripTime)
        fields.Anyade(CAMPO_NavTimeToDestination);
    else if (goal == CAMPO_TripDistance ||
             (goal != CAMPO_None && goal != CAMPO_NavEnergySpent && movil->Navegacion_Activada()))
        fields.Anyade(CAMPO_NavDistanceToDestination);
    fields.Anyade(CAMPO_PanelActiveAlarms);
}

bool TDatosNavigationPreview::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                        TParamsRetValCampo& p) {
    return padre && padre->Retorna_Val_Campo_Global2(field, value, p);
}

TElementoGPS& TDatos_VarnoGPS::NavigationPreview() {
    if (!navigationPreview_) navigationPreview_ = std::make_unique<TDatosNavigationPreview>(loaded_->padre);
    return *navigationPreview_;
}

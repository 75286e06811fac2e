#include "online/social/TFacebookElem.h"

#include "base/ErrorTexts.h"
#include "commands/Commands.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "settings/TConfig.h"

namespace {

constexpr const char* kNoWall = "POR IMPLEMENTAR FacebookClient::SendToMyWall !!!";
constexpr std::string_view kPrefix = "CMyFace::", kMessage = "CMyFace::MsgPre", kStatus = "CMyFace::Status",
                           kLogin = "CMyFace::Login", kUserName = "CMyFace::UrName", kIcon = "CMyFace::Icon";

struct Row {
    std::string_view key;
    const char* label;
    TEnumTipoMagnitudes magnitude = MAG_None;
    int command = -1;
};

constexpr Row kRows[] = {
    {kMessage, "{H477}"},  // "Information"
    {kStatus, "{Q300}"},   // "State"
    {kLogin, "", MAG_CommandField, CMD_SignInToSocialNetwork},
    {"CMyFace::Name", "{L6}"},                   // "Name"
    {kIcon, "{I24}", MAG_Picture},               // "Icon"
    {kUserName, "{E84}"},                        // "User"
    {"CMyFace::Amigos", "{Q301}", MAG_Boolean},  // "Member of the friends service"
    {"CMyFace::Screen", "", MAG_CommandField, CMD_PostPictureOfView},
    {"CMyFace::emsil", "{Q302}"},  // "E-mail address"
};

std::string_view KeyOf(TEnumCampo field) {
    const char* key = IDCampoRegistrado(field);
    return key ? key : "";
}

}  // namespace

bool TFacebookClient::Login(bool, DString& error) {
    return Fail(error, "TFacebookClient::Login not implemented");
}
bool TFacebookClient::HasConnectBefore() const { return Config->General.FacebookConnect; }
bool TFacebookClient::SendInvitation(DString& error) {
    return Fail(error, "POR IMPLEMENTAR invitaciones FB!");
}
bool TFacebookClient::SendToMyWall(const char*, DString& error) { return Fail(error, kNoWall); }
bool TFacebookClient::GetNearPlaces(DString& error) { return Fail(error, kNoWall); }

void TFacebookElem::Obten_Campos_Props(TCampos& fields) {
    for (const Row& row : kRows)
        if (row.key != kMessage || message.strlen())
            fields.Anyade(RegistraCampo(row.key.data(), row.label, row.magnitude, -1, row.command, 1));
}

bool TFacebookElem::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const std::string_view key = KeyOf(field);
    if (!key.starts_with(kPrefix)) return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
    value.valor = 0;
    value.texto = "";
    if (key == kIcon) value.dib = picture;
    if (key == kMessage) value.texto = message;
    if (key == kStatus) value.texto = "Not connected";
    if (key == kUserName) value.texto = userName;
    return true;
}

bool TFacebookElem::Campo_Global_Editable(TEnumCampo field) const { return KeyOf(field) == kLogin; }

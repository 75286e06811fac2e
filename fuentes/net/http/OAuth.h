#pragma once
#include "base/DString.h"

// Signs requests as OAuth 1.0 asks, with HMAC-SHA1. A completed address holds the token and the signature: it
// is never logged or shown.
class OAuth {
public:
    OAuth(const char* consumerKey, const char* consumerSecret) : key_(consumerKey), secret_(consumerSecret) {}

    void SetToken(const char* token, const char* tokenSecret);  // null: none
    DString& SetToken(DString& text) const;                     // appends "oauth_token=" and the token

    // Appends the protocol's parameters to an address that ends in "?" or "&", and the signature when there
    // is a token secret or `sign` asks for it. Parameters of its own must be encoded, and sort before
    // "oauth_". Blanks and letters beyond ASCII are encoded first, as they will be sent.
    void CompleteRequest(DString& address, const char* method, bool sign) const;

    static void CodecBaseString(DString& text);  // "METHOD?address?query" becomes the text that is signed

private:
    DString key_, secret_, token_, tokenSecret_;
};

struct SHA1 {
    // appends the HMAC, in Base64
    static void ToString(const DString& key, const char* data, int size, DString& out);
};

#include "files/codecs/MD5.h"

#include <sys/types.h>

#include <md5.h>

#include <cstdint>
#include <cstring>

void MD5_String(const void* datos, int n, char digest[17]) {
    uint8_t bytes[MD5_DIGEST_LENGTH];
    MD5_CTX estado;
    MD5Init(&estado);
    MD5Update(&estado, static_cast<const uint8_t*>(datos),
              n < 0 ? std::strlen(static_cast<const char*>(datos)) : n);
    MD5Final(bytes, &estado);
    std::memcpy(digest, bytes, sizeof bytes);
    digest[16] = 0;
}

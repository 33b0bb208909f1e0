#include "support/certificates.hpp"
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace tarnivel::test {

namespace {

struct Free {
    void operator()(X509* certificate) const { X509_free(certificate); }
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
};
using Key = std::unique_ptr<EVP_PKEY, Free>;
using Made = std::unique_ptr<X509, Free>;

std::string text_of(BIO* memory) {
    char* data = nullptr;
    const long size = BIO_get_mem_data(memory, &data);
    std::string text(data, static_cast<std::size_t>(size));
    BIO_free(memory);
    return text;
}

Certificate as_text(const Made& certificate, const Key& key) {
    BIO* certificate_text = BIO_new(BIO_s_mem());
    BIO* key_text = BIO_new(BIO_s_mem());
    PEM_write_bio_X509(certificate_text, certificate.get());
    PEM_write_bio_PrivateKey(key_text, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
    return {text_of(certificate_text), text_of(key_text)};
}

void extend(const Made& certificate, int kind, const char* value) {
    X509V3_CTX context;
    X509V3_set_ctx_nodb(&context);
    X509V3_set_ctx(&context, certificate.get(), certificate.get(), nullptr, nullptr, 0);
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value);
    X509_set_version(certificate.get(), X509_VERSION_3);
    X509_add_ext(certificate.get(), extension, -1);
    X509_EXTENSION_free(extension);
}

// For a day, issued by itself and not signed yet
Made begin_certificate(const char* name, const Key& key) {
    Made certificate(X509_new());
    static int number = 0;
    ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), ++number);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 86'400);
    X509_set_pubkey(certificate.get(), key.get());
    X509_NAME* subject = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(name), -1, -1, 0);
    X509_set_issuer_name(certificate.get(), subject);
    return certificate;
}

Certificate make_local_certificate() {
    const Key key(EVP_EC_gen("P-256"));
    const Made certificate = begin_certificate("localhost", key);
    extend(certificate, NID_basic_constraints, "critical,CA:TRUE");
    extend(certificate, NID_subject_alt_name,
           "DNS:localhost,IP:127.0.0.1,DNS:*.tarnivel.invalid,DNS:oauth2.googleapis.com");
    X509_sign(certificate.get(), key.get(), EVP_sha256());
    return as_text(certificate, key);
}

}

const Certificate& local_certificate() {
    static const Certificate certificate = make_local_certificate();
    return certificate;
}

struct OldAuthority::Parts {
    Key key{EVP_RSA_gen(2048)};
    Made certificate = begin_certificate("Old Authority", key);
    std::string text;
};

OldAuthority::OldAuthority() : parts_(std::make_unique<Parts>()) {
    X509_sign(parts_->certificate.get(), parts_->key.get(), EVP_sha1());
    parts_->text = as_text(parts_->certificate, parts_->key).certificate;
}
OldAuthority::~OldAuthority() = default;

const std::string& OldAuthority::certificate() const { return parts_->text; }

Certificate OldAuthority::issue(const char* name, const char* other_names, Signature signature) const {
    const Made certificate = begin_certificate(name, parts_->key);
    if (other_names) extend(certificate, NID_subject_alt_name, other_names);
    X509_set_issuer_name(certificate.get(), X509_get_subject_name(parts_->certificate.get()));
    X509_sign(certificate.get(), parts_->key.get(), signature == Signature::sha1 ? EVP_sha1() : EVP_sha256());
    return as_text(certificate, parts_->key);
}

}

// Read by the allocator before anything else runs. Sixty threads allocate a little each, and most of them seldom: what
// they keep for themselves would be more than all documents together. So they share what is larger than two kilobytes,
// and a thread of the allocator's own gives back what nobody has used for a second.
extern "C" {
const char* malloc_conf = "narenas:2,lg_tcache_max:11,background_thread:true,dirty_decay_ms:1000,muzzy_decay_ms:0";
}
